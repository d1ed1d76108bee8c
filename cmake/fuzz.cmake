# A program fuzz_NAME for each fuzz/NAME.cpp. Only what a driver names is compiled for it, in lines
#     // Needs: forms/engine/xml forms/host/values/text.cpp
# where a folder stands for its own sources, without those of the folders below it. What these call
# elsewhere stays undefined, and a driver that gets there crashes with a wild jump. clang 14 knows less
# of C++20 than the build's compiler: no std::views or subranges, no aggregates from parentheses, and
# no structured bindings in captures.

add_compile_options(-w -fsanitize=fuzzer-no-link -fno-sanitize=vptr,function)
set_source_files_properties(pellumo/cos/encryption.cpp pellumo/cos/filters.cpp PROPERTIES
                            COMPILE_OPTIONS "-include;${CMAKE_SOURCE_DIR}/cmake/qpdf_without_json.h")

file(GLOB drivers CONFIGURE_DEPENDS fuzz/*.cpp)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${drivers})
foreach(driver IN LISTS drivers)
  file(STRINGS ${driver} lines REGEX "^// Needs: ")
  string(REPLACE "// Needs: " "" needs "${lines}")
  string(REPLACE " " ";" needs "${needs}")
  set(archives)
  foreach(path IN LISTS needs)
    string(REGEX REPLACE "[/.]" "_" archive ${path})
    list(APPEND archives ${archive})
    if(TARGET ${archive})
      continue()
    endif()
    set(sources ${path})
    if(IS_DIRECTORY ${CMAKE_SOURCE_DIR}/${path})
      file(GLOB sources CONFIGURE_DEPENDS ${path}/*.cpp)
      list(FILTER sources EXCLUDE REGEX "_test\\.cpp$|/main\\.cpp$")
    endif()
    add_library(${archive} STATIC EXCLUDE_FROM_ALL ${sources})
    target_link_libraries(${archive} PRIVATE PkgConfig::FORMS_LIBS PkgConfig::HOST_LIBS
                          script_engine_headers)
  endforeach()
  cmake_path(GET driver STEM name)
  add_executable(fuzz_${name} ${driver})
  target_link_libraries(fuzz_${name} PRIVATE ${archives} PkgConfig::FORMS_LIBS PkgConfig::HOST_LIBS)
  target_link_options(fuzz_${name} PRIVATE -fsanitize=fuzzer -Wl,--unresolved-symbols=ignore-all)
endforeach()
