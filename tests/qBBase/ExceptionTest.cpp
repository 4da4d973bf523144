#include "qBBase/Util/Exception.h"

#include <gtest/gtest.h>

#include "tests/Support/PrintString.h"

namespace {

TEST(ExceptionTest, DescribesMessageAndThrowSite) {
  const int line = __LINE__ + 2;
  try {
    QB_THROW(Util::Exception::FileIO("Close failed"));
  } catch (const Exception::Base& e) {
    EXPECT_TRUE(e.GetDescription().StartsWith("Base:\n\tClose failed\n\t"));
    EXPECT_TRUE(
        e.GetDescription().EndsWith(String("tests/qBBase/ExceptionTest.cpp (%1): Thrown, GetLastError(): 0\n"
                                           "\nFileIO:\n: Unexpected error")
                                        .Arg(line)))
        << e.GetDescription().CStr();
  }
}

TEST(ExceptionTest, DescribesWhatWasThrownPlainly) {
  EXPECT_EQ(Exception::Base("100%1").GetDescription(),
            "Base:\n\t100%1\n\t (-1): Thrown, GetLastError(): 0\n");
  EXPECT_EQ(Util::Exception::FileIO::GetErrorCodeText(0), "File not found");
  EXPECT_EQ(Util::Exception::FileIO::GetErrorCodeText(6), "Rename error");
  EXPECT_EQ(Util::Exception::FileIO::GetErrorCodeText(8), " Unknown error");
}

}  // namespace
