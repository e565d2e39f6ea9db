#include "uikit/base/locale_resources.h"

#include <gmock/gmock.h>

#include "platform/dynamic_library_loading.h"
#include "platform/test_folder.h"
#include "uikit/base/key.h"

namespace uikit {
namespace {

constexpr uint32_t kEverywhere = 1, kEnglishOnly = 2, kNowhere = 3;

class LocaleResourcesTest : public platform::TestFolder {
 protected:
  ~LocaleResourcesTest() override { unsetenv("LC_ALL"); }
};

// The build creates the modules "Both" in English and German, and "Lone" only in German.
TEST_F(LocaleResourcesTest, LoadsTheFirstAvailableModule) {
  const struct {
    const char* pattern;
    uint32_t given;
    const char *stored, *system;
    uint32_t reported;
    const char* text;
  } kCases[] = {
      {"Both%s%s", 1031, "1033", "en_US", 1031, "Hallo"}, {"Both%s%s", 1036, "1031", "en_US", 1031, "Hallo"},
      {"Both%s%s", 0, "1036", "de_DE", 1031, "Hallo"},    {"Both%s%s", 0, "", "de_AT", 0x0C07, "Hallo"},
      {"Both%s%s", 0, "", "en_GB", 2057, "Hello"},        {"Both%s%s", 7777, "x", "fr_CA", 0x0C0C, "Hello"},
      {"Lone%s%s", 0, "", "fr_FR", 1031, "Hallo"},
  };
  for (const auto& c : kCases) {
    ASSERT_TRUE(Key(KeyRoot::kUser, kDefaultLocaleKey).Write("", c.stored));
    setenv("LC_ALL", c.system, 1);
    uint32_t locale = c.given;
    const ResourceModule* module =
        Locale_LoadResourceDLL(nullptr, kDefaultLocaleKey, c.pattern, &locale, nullptr);
    ASSERT_TRUE(module) << &c - kCases;
    EXPECT_EQ(locale, c.reported) << &c - kCases;
    EXPECT_STREQ(module->GetString(kEverywhere), c.text) << &c - kCases;
  }
}

TEST_F(LocaleResourcesTest, ReportsMissingTextsAndModules) {
  const ResourceModule* german = LoadLocaleDLL(nullptr, 1031, "Both%s%s");
  ASSERT_TRUE(german);
  EXPECT_STREQ(german->GetString(kEnglishOnly), "English only");
  EXPECT_EQ(german->FindString(kNowhere), nullptr);
  EXPECT_STREQ(german->GetString(kNowhere), "Insufficient system resources.");

  uint32_t locale = 0;
  std::string error;
  EXPECT_FALSE(Locale_LoadResourceDLL(nullptr, "", "None%s%s", &locale, &error));
  EXPECT_THAT(error, testing::MatchesRegex("Unable to load the user interface resource library:\r\n"
                                           "/.*/noneenu4.so\r\n.+"));
}

}  // namespace
}  // namespace uikit
