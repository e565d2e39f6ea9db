#include <gmock/gmock.h>

#include <cstdio>

#include "platform/test_folder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::StartsWith;

using GardenTest = platform::TestFolder;

TEST_F(GardenTest, FindsWhatItWrote) {
  FILE* garden = popen(("'" + platform::BuiltFile("examples/garden") + "' 2>&1").c_str(), "r");
  ASSERT_TRUE(garden);
  std::string output;
  for (int c; (c = fgetc(garden)) != EOF;) output += static_cast<char>(c);
  const int result = pclose(garden);
  EXPECT_EQ(result, 0);
  EXPECT_THAT(output, AllOf(StartsWith("2 records have it.\nSummer: "), HasSubstr("want *water* in"),
                            HasSubstr("\nWinter: "), HasSubstr("No *water* now")));
}

}  // namespace
