#include "common/message.h"

#include <gmock/gmock.h>

#include "common/exception.h"
#include "common/locale.h"
#include "platform/error_text.h"
#include "platform/file.h"

namespace common {
namespace {

TEST(Message, FormatsInsertedValues) {
  const struct {
    const char* format;
    const char* expected;
  } cases[] = {
      {"%1!s! and %2!lu!", "name and 4294967295"},
      {"%2!d!|%2!lx!|%2!X!|%3!08lx!|%3!5d!|%3!-5d!|", "-1|ffffffff|FFFFFFFF|0000001f|   31|31   |"},
      {"%1!.2s!|%1!6s!|%1|%3|%4!c!", "na|  name|name|31|A"},
      {"100%% %1%n%!%.%5!s!%99", "100% name\n!."},
      {"a%0b", "a"},
      {"%", "%"},
      {"%1!s", "name!s"},
      {"%", "%"},
  };
  const Insert inserts[] = {"name", 0xFFFFFFFFu, 31, 'A'};
  for (const auto& c : cases) EXPECT_EQ(FormatText(c.format, inserts), c.expected) << c.format;
}

TEST(Message, ExceptionContainsCodeTextAndLine) {
  try {
    CException::Throw(5, 4120, {"Field", "Title"});
    FAIL();
  } catch (const CException& e) {
    EXPECT_EQ(e.GetCode(), 5);
    EXPECT_THAT(e.GetText(),
                testing::MatchesRegex("The Field named 'Title' could not be found\\.\n\n\\([0-9]+,5\\)"));
  }
  try {
    CException::ThrowSystem(1, 2, 110, {std::string(2000, 'x')});
    FAIL();
  } catch (const CException& e) {  // a path that is too long is cut off, but not left out
    EXPECT_EQ(e.GetText().size(), kMaxErrorText);
    EXPECT_THAT(e.GetText(), testing::StartsWith("'xxx"));
  }
  char buffer[512];
  buffer[511] = 1;
  EXPECT_EQ(SetErrorString(buffer, sizeof buffer, 3, 110, {std::string(2000, 'x')}), 3);
  EXPECT_EQ(strlen(buffer), 511u);
}

TEST(Message, TracesErrorsIfRequested) {
  testing::internal::CaptureStderr();
  EXPECT_THROW(CException::Throw(5, 4120, {"Field", "not traced"}), CException);
  setenv("BRIXA_TRACE", "1", 1);
  EXPECT_THROW(CException::Throw(5, 4120, {"Field", "\xDC"}), CException);
  unsetenv("BRIXA_TRACE");
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              testing::MatchesRegex("common/message_test\\.cpp:[0-9]+: error 5: [^\n]*'Ü'(.|\n)*"));
}

TEST(Message, TranslatesReasonsOfOperatingSystem) {
  ASSERT_EQ(SetMessageLocale(0x0407), 0x0407u);
  char buffer[512];
  try {
    CException::ThrowSystem(1, platform::kDiskFull, 110, {"laws.tav"});
  } catch (const CException& e) {
    CopyErrorText(e.GetText(), buffer, sizeof buffer);
  }
  SetMessageLocale(kUsEnglish);
  EXPECT_THAT(buffer, testing::HasSubstr("nicht genug Platz"));
}

TEST(Message, UsesModuleOfNearestLocale) {
  EXPECT_EQ(GetLocaleCode(0x0807), "DES");
  EXPECT_EQ(GetCodeLocale("deu"), 0x0407u);
  EXPECT_FALSE(GetCodeLocale("XYZ"));
  EXPECT_EQ(FindFallbackLocale(0x0807, true), 0x0407u);
  EXPECT_EQ(FindFallbackLocale(0x0407, true), kUsEnglish);
  EXPECT_FALSE(FindFallbackLocale(0x0407, false));
  EXPECT_FALSE(FindFallbackLocale(kUsEnglish, true));
  EXPECT_EQ(GetLocaleFileName("TAV%s4.DLL", 0), "TAVENU4.DLL");
  EXPECT_EQ(SetMessageLocale(0x041f), kUsEnglish);  // no Turkish module
  EXPECT_EQ(GetMessageText(7094), "A Password is required.");
  EXPECT_EQ(GetMessageText(9000), " (Shadow)");
  EXPECT_EQ(GetMessageText(12345), "");
}

TEST(Message, ReadsSystemLocaleFromEnvironment) {
  const std::pair<const char*, uint32_t> cases[] = {
      {"de_CH.UTF-8", 0x0807},      {"C", kUsEnglish},     {"es_AR", 0x040a},
      {"en_US.UTF-8", kUsEnglish},  {"en_PH", kUsEnglish}, {"en_CA", 0x1009},
      {"en_IE.UTF-8@euro", 0x0809}, {"en_IN", 0x0809},     {"sv_SE@euro", 0x041d},
      {"POSIX", kUsEnglish}};
  for (const auto& [value, expected] : cases) {
    setenv("LC_ALL", value, 1);
    EXPECT_EQ(GetSystemLocale(), expected) << value;
  }
}

TEST(FormatPrintf, FormatsMatchingValuesAndNeverUsesThemAsFormats) {
  EXPECT_EQ(FormatPrintf("%s: %d%% of %lu", {"%s%n", -5, -1}), "%s%n: -5% of 4294967295");
  EXPECT_EQ(FormatPrintf("%04X|%-4i|%3s|%.2s|%c|%llu", {255, 7, "a", "oak", 'x', 1ull << 40}),
            "00FF|7   |  a|oa|x|1099511627776");
  EXPECT_EQ(FormatPrintf("%g %g %g", {2.54, 1.0 / 3, 12}), "2.54 0.333333 12");
  EXPECT_EQ(FormatPrintf("[%s][%d][%d][%n][%s] 100%", {5, "text", 0.5, 1}), "[][][][][] 100%");
  EXPECT_EQ(FindStringPlaceholders("%lu %% %s"), (std::vector{false, true}));
}

}  // namespace
}  // namespace common
