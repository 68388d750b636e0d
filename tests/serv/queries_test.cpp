/*
 * Checks that letters match in either case, and what two further entries return.
 */
#include <gtest/gtest.h>

#include "zyn/placeholders.h"
#include "zyn/serv.h"

TEST(Queries, LettersCompareInEitherCase)
{
    EXPECT_EQ(zyn_serv_lsame("n", "No transpose"), 1);
    EXPECT_EQ(zyn_serv_lsame("a", "b"), 0);
    // These characters differ by 32, as the two cases of a letter do.
    EXPECT_EQ(zyn_serv_lsame("[", "{"), 0);
    EXPECT_EQ(zyn_serv_lsame("\xE9", "\xC9"), 0);
    EXPECT_EQ(dll_cpu_version(), 1);
    EXPECT_EQ(zyn_blas_xdgemm_par(1, 2.0, "three"), 0);
}
