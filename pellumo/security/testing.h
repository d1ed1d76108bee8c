#pragma once

#include "pellumo/testing/workbench.h"
#include "pellumo/ui/dialogs.h"
#include "system/folders.h"

#include <stdexcept>

namespace pellumo {

// Keys and certificates, made once a process: NAME.key, NAME.pem, NAME.cer (in DER) and NAME.p12,
// whose password is "secret". "authority" has issued "office", and that "ann" (RSA, for signing,
// with the policy 1.2.3.4); the authority itself "dan" (DSA), "bob" and "cat" (RSA, for receiving).
inline const Workbench& keys()
{
    static const Workbench bench;
    static const Workbench::Outcome made = bench.run(R"sh(set -e
        openssl genpkey -genparam -algorithm DSA -pkeyopt dsa_paramgen_bits:1024 \
            -pkeyopt dsa_paramgen_q_bits:160 -out dsa
        issue() {
            name=$1 key=$2 issuer=$3 serial=$4; shift 4
            openssl req -config /dev/null -x509 -newkey $key -noenc -keyout $name.key -out $name.pem \
                -subj /O=Example/CN=$name -days 30 -set_serial $serial \
                -addext subjectKeyIdentifier=000$serial \
                ${issuer:+-CA $issuer.pem -CAkey $issuer.key} "$@"
            openssl x509 -in $name.pem -outform DER -out $name.cer
        }
        issue authority rsa:2048 '' 1 -addext basicConstraints=CA:true
        issue office rsa:2048 authority 2 -addext basicConstraints=CA:true
        issue ann rsa:2048 office 3 -addext keyUsage=digitalSignature -addext certificatePolicies=1.2.3.4
        issue dan dsa:dsa authority 4 -addext keyUsage=digitalSignature,nonRepudiation
        issue bob rsa:2048 authority 5 -addext keyUsage=keyEncipherment
        issue cat rsa:2048 authority 6 -addext keyUsage=keyEncipherment
        wrap() { openssl pkcs12 -export -passout pass:secret -inkey $1.key -in $1.pem -out $1.p12 $2; }
        wrap ann '-certfile office.pem'; wrap dan; wrap bob; wrap cat -legacy)sh");
    if (!made.succeeded)
        throw std::runtime_error(made.errors);
    return bench;
}

// Somebody who agrees to all and takes the first of each choice, with no identity and no trust at
// first. The user's folders must be a test's.
class KeyHolder {
public:
    KeyHolder()
    {
        ui::person().answerAlert = [this](const ui::Alert& alert) {
            questions.push_back(alert.message);
            return ui::AlertAnswer{agrees ? 1 : 2};
        };
        ui::person().choose = [this](const ui::Choice& choice) {
            questions.push_back(choice.question);
            offers.push_back(choice.options);
            return std::vector<std::size_t>(agrees, 0);
        };
        ui::person().givePassword = [](const std::string&) { return "secret"; };
    }
    ~KeyHolder()
    {
        ui::person() = {};
        own({});
        trust({});
    }

    static void own(std::initializer_list<std::string> names)
    {
        install("ids", names, {".p12", ".cer"});
    }
    static void trust(std::initializer_list<std::string> names)
    {
        install("trusted", names, {".pem"});
    }

    bool agrees = true;
    std::vector<std::string> questions; // but for passwords
    std::vector<std::vector<std::string>> offers;

private:
    static void install(const char* name, std::initializer_list<std::string> names,
        std::initializer_list<const char*> extensions)
    {
        const std::filesystem::path folder = os::dataFolder() / "pellumo" / name;
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        for (const std::string& file : names) {
            for (const char* extension : extensions)
                std::filesystem::copy(keys().folder / (file + extension), folder);
        }
    }
};

}
