/*
 * Expects a second request for a name to give the same image, and an unknown or null name to give
 * null.
 */
#include "forms/host/resources/resource_images.h"

#include "pellumo/testing/host_test.h"

using ResourceImagesTest = pellumo::HostTest;

TEST_F(ResourceImagesTest, ImagesAreMadeOnce)
{
    const HostImage image = GetResourceImage("A_Button_Sm_N.png");
    EXPECT_NE(image, nullptr);
    EXPECT_EQ(GetResourceImage("A_Button_Sm_N.png"), image);
    EXPECT_EQ(GetResourceImage("none.png"), nullptr);
    EXPECT_EQ(GetResourceImage(nullptr), nullptr);
}
