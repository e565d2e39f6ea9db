/*
 * Loads real language modules by file name and checks what they answer through their exported
 * functions. Some tests bind a function by hand, because they need a module that has not been
 * started or whose start fails; the others go through TestLanguageModule and the NL macro. Modules
 * find each other through the settings store, so the fixture empties the two lists there first,
 * and a test that needs a chained module calls Register before starting the module that depends on
 * it.
 */
#include <set>

#include "common/registry_options.h"
#include "language/test_language_module.h"
#include "platform/test_folder.h"

namespace language {
namespace {

constexpr char kModules[] = "Software\\Brixa\\4\\Server\\LanguageModules";
constexpr char kUsEnglishName[] = "Brixa US English Server Extension Module. Version 1.00";

// At the beginning of each test, no modules are registered.
class ModuleTest : public platform::TestFolder {
 protected:
  ModuleTest() {
    common::DeleteOption(common::kMachineRoot, "Software\\Brixa\\4\\Server", "LanguageModules");
    common::DeleteOption(common::kMachineRoot, "Software\\Brixa\\4\\Server", "ReconcileModules");
  }
};

// The entry is left in the settings store, so the module can be freed again at once. The procedure
// belongs to the loaded module and must be called before FreeModule.
int32_t Register(const char* name) {
  void* module = platform::LoadModule(name);
  const auto registerServer =
      reinterpret_cast<int32_t (*)()>(platform::FindModuleProcedure(module, "DllRegisterServer"));
  const int32_t result = registerServer();
  platform::FreeModule(module);
  return result;
}

TEST_F(ModuleTest, ReturnsInfoWithoutStart) {
  void* module = platform::LoadModule("tavdeu4");
  const auto getInfo =
      reinterpret_cast<NL_GetModuleInfo_Func*>(platform::FindModuleProcedure(module, "NL_GetModuleInfo"));
  char name[129], truncated[10];
  uint32_t locale = 0, codePage = 0;
  getInfo(name, sizeof(name), &locale, &codePage);
  // Ten bytes leave room for nine characters and the NUL, hence "Brixa-Spr" below. The null
  // outputs must be accepted.
  getInfo(truncated, sizeof(truncated), nullptr, nullptr);
  EXPECT_STREQ(name, "Brixa-Sprachmodul Deutsch.  Version 1.00");
  EXPECT_STREQ(truncated, "Brixa-Spr");
  EXPECT_EQ(locale, 0x0407u);
  EXPECT_EQ(codePage, 1252u);
  platform::FreeModule(module);
}

TEST_F(ModuleTest, RegistersUnderItsName) {
  EXPECT_EQ(Register("tavenu4"), 0);
  EXPECT_EQ(common::ReadOption(common::kMachineRoot, kModules, kUsEnglishName), "tavenu4.dll");
  constexpr char kReconcileModules[] = "Software\\Brixa\\4\\Server\\ReconcileModules";
  EXPECT_EQ(common::ReadOption(common::kMachineRoot, kReconcileModules, "ENU"), "tavenu4.dll");
}

TEST_F(ModuleTest, UsesChainedModuleForMissingData) {
  void* module = platform::LoadModule("taveng4");
  const auto init = reinterpret_cast<NL_Init_Func*>(platform::FindModuleProcedure(module, "NL_Init"));
  char error[512] = "";
  EXPECT_EQ(init(error, sizeof(error), 0), NL_NOT_FOUND);
  // This module has no text 8214 of its own and the chained one is absent, so the caller gets this
  // substitute with the number.
  EXPECT_STREQ(error, "Error string with Id 8214 could not be loaded.");
  // A module with another name is rejected, even if it is registered under the name of the chained module.
  common::WriteOption(common::kMachineRoot, kModules, kUsEnglishName, "tavdeu4.dll");
  EXPECT_EQ(init(error, sizeof(error), 0), NL_NOT_FOUND);

  // Registering writes tavenu4.dll over the wrong file name stored above, so the next start finds
  // the right module.
  EXPECT_EQ(Register("tavenu4"), 0);
  {
    const TestLanguageModule english("taveng4");
    int32_t month = 0, day = 0, year = 0;
    uint32_t start = 0, length = 0;
    // The British module reads the day first, so 3/4 is 3 April. The value fills the whole text,
    // so both flags are needed: one lets it begin at the start, the other lets it run to the end.
    NL(english, ParseDate)("3/4/99", 6, NL_COMPLETE | NL_FROM_START, &month, &day, &year, &start, &length);
    EXPECT_EQ(month, 4);
    EXPECT_EQ(day, 3);
    char text[30];
    // The names of the months are in the chained module.
    NL(english, RenderDate)(4, 3, 1999, 10, text, sizeof(text));
    EXPECT_STREQ(text, "3 April 1999");
    NL(english, RenderDouble)(5, 8, text, sizeof(text));
    // The literal is split because a hexadecimal escape would take the 5 after it as another
    // digit.
    EXPECT_STREQ(text,
                 "\xA3"
                 "5.00");
    const char* words = nullptr;
    EXPECT_EQ(NL(english, GetDefaultGoWordsTable)(&words, nullptr, 0), NL_OK);
    // The table holds many words, each ended by a NUL, so this compares only the first.
    EXPECT_STREQ(words, "the");
  }
  platform::FreeModule(module);
}

// Each message of the engines must have a German translation with the same placeholders.
TEST_F(ModuleTest, AllMessagesAreTranslated) {
  // Collects inserts of the form %1!s! without the closing mark: "%1!s! %2!d!" gives "%1!s" and
  // "%2!d". The search for that mark begins at + 3, behind the opening one. A multiset lets a
  // translation reorder the inserts, but not drop or repeat one.
  auto inserts = [](const std::string& text) {
    std::multiset<std::string> found;
    for (size_t at = text.find('%'); at != std::string::npos; at = text.find('%', text.find('!', at + 3) + 1))
      found.insert(text.substr(at, text.find('!', at + 3) - at));
    return found;
  };
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  for (uint32_t number = 0; number < 10000; ++number) {
    const std::string text = english.FindText(number), translated = german.FindText(number);
    // Numbers without an English text are gaps, not missing translations.
    if (text.empty()) continue;
    EXPECT_FALSE(translated.empty()) << number << ' ' << text;
    EXPECT_EQ(inserts(text), inserts(translated)) << number;
  }
  EXPECT_EQ(german.FindText(8213), "Das Sprachmodul kann nicht initialisiert werden.");
}

TEST_F(ModuleTest, CountsStartsAndKeepsModulesSeparate) {
  const TestLanguageModule german("tavdeu4");
  uint8_t key[8];
  uint32_t length = 0;
  // The second byte of the key for "\xE4" differs between the two languages, so it shows whose
  // tables answered. A key of another length gives 0, which matches neither.
  auto accentOf = [&](const TestLanguageModule& module) {
    NL(module, ConvertStringToSortKey)("\xE4", 1, 0, key, sizeof(key), &length);
    return length == 2 ? key[1] : 0;
  };
  {
    const TestLanguageModule again("tavdeu4"), english("tavenu4");
    EXPECT_EQ(accentOf(english), 16);
    EXPECT_EQ(accentOf(again), 0x1C);
  }
  // The end of the block must undo only the second start of the German module, whose tables are
  // still needed here.
  EXPECT_EQ(accentOf(german), 0x1C);
  NL(german, Terminate)();
  // The module was stopped, so it has no tables. It can still be called.
  EXPECT_EQ(NL(german, IsAlpha)('a'), 0);
  char error[512] = "";
  EXPECT_EQ(NL(german, Init)(error, sizeof(error), 0), NL_OK);
  EXPECT_NE(NL(german, IsAlpha)('a'), 0);
}

}  // namespace
}  // namespace language
