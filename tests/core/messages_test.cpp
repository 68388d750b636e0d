// Messages by number, with their values.
#include <gtest/gtest.h>

#include <string>

#include "core/core.h"

TEST(Messages, CarryTheirValues)
{
    EXPECT_STREQ(zyn_serv_zyn_get_msg(13, 1, "-4"), "the number of intervals in x, nx, must be above 0, but is -4");
    EXPECT_STREQ(zyn_serv_zyn_get_msg(54 + 193, 1, -0.5), "the length of the domain in x must be above 0, but is -0.5");
    // The count of values takes part in choosing the text: number 167 has one message without
    // values and another with one.
    EXPECT_STREQ(zyn_serv_zyn_get_msg(167, 0), "the solution is fixed only up to a constant");
    EXPECT_STREQ(zyn_serv_zyn_get_msg(167, 1, -2.0), "the Helmholtz coefficient q is negative: -2");
    EXPECT_STREQ(zyn_serv_zyn_get_msg(488 + 22, 1, 1e-9), "it is replaced by 1e-09");
    EXPECT_STREQ(zyn_serv_zyn_get_msg(762, 0), "there is no memory");
    // Without a text the answer is an empty string, not a null pointer, which would fail this
    // comparison.
    EXPECT_STREQ(zyn_serv_zyn_get_msg(14, 0), "");
}

TEST(Messages, CutLongValuesAndKeepPercentSigns)
{
    // If the value were used as a format itself, its %s would read an argument that was not
    // passed.
    const std::string value = "100%s" + std::string(1000, 'x');
    const std::string text = zyn_serv_zyn_get_msg(448, 1, value.c_str());
    EXPECT_EQ(text.find("the Fourier transform failed: 100%sxxx"), 0u);
    EXPECT_LT(text.size(), 400u);
}
