#include <atomic>
#include <random>
#include <thread>
#include <utility>

#include "framework_fixture.h"

namespace framework {
namespace {

using uikit::Key;

class RegistryTest : public FrameworkTest {
 protected:
  void Register(const std::vector<tagFLTREGISTERTOOL>& tools,
                const char* library = "/some/scriptedtools.so") {
    EXPECT_EQ(TavFlt_RegisterToolsA(tool_, nullptr, library, FLT_VERSION, tools.size(), tools.data()), 0);
  }
  static std::string Joined(char** texts) {
    std::string joined;
    for (; texts && *texts; ++texts) joined += *texts + std::string("|");
    return joined;
  }
  std::string List(const char* type, const char* value, uint32_t selector) {
    char** keys;
    TavFlt_CreateToolListA(tool_, type, value, selector, &keys, nullptr, nullptr, nullptr);
    const std::string joined = Joined(keys);
    TavFlt_DestroyToolListA(keys, nullptr, nullptr);
    return joined;
  }
};

TEST_F(RegistryTest, RegistersToolsAndKeepsUserOptions) {
  const std::vector<tagFLTREGISTERTOOL> tools = {
      {"T", "A", "", 546, 544, "{:=C;convert=1}{Options:[FromFlt]NormLevelNULL=1}",
       "{ChainFlt\\DropLinks:}{ChainFlt\\B:=0}"},
      {"T", "A::V", nullptr, "Variant", nullptr, "Size=4;Comma=,"}};
  Register(tools);
  const Key key = tool_->tools.GetSubkey("T\\A"), variant = tool_->tools.GetSubkey("T\\A::V");
  using V = uikit::KeyValue;
  EXPECT_THAT(key.GetValues(), testing::UnorderedElementsAre(
                                   V{"convert", "1"}, V{"DllPath", "scriptedtools.so"}, V{"Name", "Remapper"},
                                   V{"NameIDS", "546"}, V{"Patterns", "Infobase"}, V{"PatternsIDS", "544"}));
  EXPECT_EQ(key.GetSubkey("Options\\FromFlt").Read("NormLevelNULL"), "1");
  EXPECT_THAT(variant.GetValues(), ElementsAre(V{"Name", "Variant"}));
  char** chain;
  ASSERT_EQ(TavFlt_CreateAttachedListA(tool_, "T", "A", FLTTYPE_CHAIN, "{Options:x=1}", &chain, nullptr), 0);
  EXPECT_EQ(Joined(chain), "B|DropLinks|");
  TavFlt_DestroyToolListA(chain, nullptr, nullptr);

  variant.GetSubkey("Options").Write("Size", "8");
  Register(tools);
  EXPECT_THAT(variant.GetSubkey("Options").GetValues(), ElementsAre(V{"Comma", ","}, V{"Size", "8"}));

  const Key copy = tool_->tools.GetSubkey("T\\Copy");
  EXPECT_EQ(TavFlt_CopyReg(&key, &copy), 0);
  EXPECT_EQ(copy.Read(), "C");
  EXPECT_THAT(copy.GetSubkey("ChainFlt").GetSubkeyNames(), ElementsAre("B", "DropLinks"));

  EXPECT_EQ(TavFlt_UnRegisterToolA(tool_, "T", ""), TFERR_PARAMETER);
  EXPECT_EQ(TavFlt_UnRegisterToolA(tool_, "T", "A"), 0);
  EXPECT_FALSE(key.Exists());
  Register(tools);
  EXPECT_EQ(key.Read("Name"), "Remapper");
}

TEST_F(RegistryTest, PrefersUserOptionsToToolOptionsToGeneralOptions) {
  const std::string machine = getenv("BRIXA_SETTINGS") + std::string("/machine.txt");
  std::filesystem::remove(machine);
  // A folder with the name of the settings file prevents the settings from being written.
  std::filesystem::create_directory(machine);
  const auto registerTool = [&](const char* own) {
    Register({{"T", "A", "", "Name", nullptr, own, "{Options:Host=1;Note=1;Size=1;[Styles]a=1}"}});
  };
  registerTool("{:URL=0}{Options:Host=0}");
  const Key tool = tool_->tools.GetSubkey("T\\A"), options = tool.GetSubkey("Options");
  using V = uikit::KeyValue;
  EXPECT_THAT(options.GetValues(), ElementsAre(V{"Host", "0"}, V{"Note", "1"}, V{"Size", "1"}));

  options.Write("Size", "8");
  options.Write("Host", "7");
  options.GetSubkey("Styles").Write("a", "9");
  registerTool("{:URL=1}{Options:Host=0;New=3}");
  EXPECT_THAT(options.GetValues(),
              ElementsAre(V{"Host", "7"}, V{"New", "3"}, V{"Note", "1"}, V{"Size", "8"}));
  EXPECT_EQ(options.GetSubkey("Styles").Read("a"), "9");
  EXPECT_EQ(tool.Read("URL"), "1");
}

TEST_F(RegistryTest, SortsAndSelectsListedTools) {
  Register({{"T", "a", "", "Zeta", "*.Z"},
            {"T", "b", "", "Beta", nullptr, "{:=B;convert=1}"},
            {"T", "b::v", "", "Alpha"},
            {"T", "c", "", "Gamma", nullptr, "{:=a;convert=0}"},
            {"T", "d", "", "D", nullptr, "{:Hidden}"}});
  EXPECT_EQ(List("T", nullptr, FLTLIST_SORTED | FLTLIST_AUTO_DETECT), "|c|b::v|b|a|");
  EXPECT_EQ(List("T", "Convert", 1), "b|b::v|");
  EXPECT_EQ(List("T", "Convert", 0), "a|c|");
  EXPECT_THAT(List(FLTTYPE_STEP, "Type", 4), testing::MatchesRegex("Create\\|(CreateDropLinks.*)?"));
  EXPECT_EQ(List("None", nullptr, 0), "");
  EXPECT_STREQ(TavFlt_GetErrorA(), "No tools of type 'None' are registered.");

  char* text;
  uint32_t count;
  ASSERT_EQ(TavFlt_CreateToolListA(tool_, "T", "Convert", 0, nullptr, nullptr, &text, &count), 0);
  constexpr char kText[] = "Zeta (*.Z)\0*.Z\0Gamma (*.*)\0*.*\0";
  EXPECT_EQ(std::string(text, sizeof kText), std::string(kText, sizeof kText));
  TavFlt_DestroyToolListA(nullptr, nullptr, text);
}

TEST_F(RegistryTest, LoadsOnlyChangedToolLibrariesAndNoWindowCode) {
  std::filesystem::copy(platform::GetBuildPath("tests/marksitsloading.so"), ".");
  std::filesystem::copy(platform::GetBuildPath("tests/linesfilter.so"), ".");
  const std::string pattern = folder_ + "/*.DLL";
  TavFlt_AutoRegisterToolsA(tool_, nullptr, pattern.c_str());
  EXPECT_FALSE(ListFiles().contains("loaded"));
  const Key machine(uikit::KeyRoot::kMachine, tool_->tools.GetPath());
  ASSERT_TRUE(machine.Delete("ToFlt\\Lines"));
  TavFlt_AutoRegisterToolsA(nullptr, nullptr, pattern.c_str());
  EXPECT_FALSE(machine.Open("ToFlt\\Lines"));
  EXPECT_EQ(TavFlt_RegisterLibraryA((folder_ + "/linesfilter.so").c_str()), 0);
  EXPECT_TRUE(machine.Open("ToFlt\\Lines"));

  TavFlt_AutoRegisterFilterDlls();
  WriteTestFile("in.lin", "one\n\ntwo\n");
  EXPECT_EQ(RunStep("Create", nullptr, {{"in.lin", "Lines::Full"}}, {{"a.tav"}}), 0);
  EXPECT_EQ(RunStep("Extract", nullptr, {{"a.tav", nullptr}}, {{"out.lin", "Lines"}}), 0);
  EXPECT_EQ(Get("out.lin"), "one\ntwo\n");
  std::ostringstream maps;
  maps << std::ifstream("/proc/self/maps").rdbuf();
  EXPECT_THAT(maps.str(), testing::Not(HasSubstr("libQt")));
}

TEST_F(RegistryTest, TriesAgainToLoadLibraryAndPrintsReason) {
  const std::string works = Get(platform::GetBuildPath("tests/linesfilter.so"));
  std::string broken = works;
  broken.replace(broken.find("libstdc++.so.6"), 14, "libmissing.so.");  // now it needs a library that doesn't
                                                                        // exist
  const auto registerTools = [&](const std::string& bytes) {
    WriteTestFile("linesfilter.so", bytes);
    std::filesystem::last_write_time("linesfilter.so", std::filesystem::file_time_type());
    testing::internal::CaptureStderr();
    TavFlt_AutoRegisterToolsA(tool_, nullptr, (folder_ + "/lines*.so").c_str());
    return testing::internal::GetCapturedStderr();
  };
  EXPECT_EQ(registerTools(broken), "");
  setenv("BRIXA_TRACE", "1", 1);
  EXPECT_THAT(registerTools(broken), HasSubstr("libmissing.so."));
  unsetenv("BRIXA_TRACE");
  EXPECT_FALSE(tool_->tools.Open("FromFlt\\Lines"));
  registerTools(works);
  EXPECT_TRUE(tool_->tools.Open("FromFlt\\Lines"));
}

TEST_F(RegistryTest, RestoresRemovedToolAfterReinstallation) {
  const std::string library = platform::GetBuildPath("tests/linesfilter.so");
  const Key lines = tool_->tools.GetSubkey("ToFlt\\Lines");
  const auto start = [] { TavFlt_AutoRegisterToolsA(nullptr, nullptr, "none*.so"); };
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(TavFlt_RegisterLibraryA(library.c_str()), 0);
    start();
    EXPECT_TRUE(lines.Read("Name"));
    EXPECT_EQ(TavFlt_UnRegisterToolA(tool_, "ToFlt", "Lines"), 0);
    start();
    EXPECT_FALSE(lines.Exists());
  }
}

TEST_F(RegistryTest, CountsPagesWithoutDisplay) {
  int32_t pages = 0;
  EXPECT_EQ(TavFlt_OptionDialogPageCountA(tool_, FLTTYPE_STEP, "Create", &pages), 0);
  EXPECT_EQ(pages, 2);
  const auto show = [&] {  // runs in a separate process, because it may load Qt
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM", "XDG_RUNTIME_DIR"})
      unsetenv(variable);
    _exit(TavFlt_OptionDialogA(tool_, nullptr, FLTTYPE_STEP, "Create", 0, nullptr, nullptr) !=
          TFERR_NO_LIBRARY);
  };
  EXPECT_EXIT(show(), testing::ExitedWithCode(0), "");
}

TEST_F(RegistryTest, FailsToRegisterIfSettingsAreReadOnly) {
  auto* registers =
      reinterpret_cast<int32_t (*)()>(platform::FindModuleProcedure(module_, "DllRegisterServer"));
  EXPECT_EQ(registers(), 0);
  WriteTestFile("file", "");
  setenv("BRIXA_SETTINGS", (folder_ + "/file/settings").c_str(), 1);
  EXPECT_EQ(registers(), 1);
}

TEST_F(RegistryTest, ReadsExportsOfDamagedLibrariesSafely) {
  const std::string library = Get(platform::GetBuildPath("tests/marksitsloading.so"));
  std::mt19937 random(1);
  for (int round = 0; round < 300; ++round) {
    std::string bytes = library.substr(0, round % 10 ? library.size() : random() % library.size());
    for (int i = 0; i < 40 && bytes.size() > 3000; ++i)
      bytes[i % 8 ? bytes.size() - 1 - random() % 3000 : random() % 1000] = char(random());
    WriteTestFile("damaged.so", bytes);
    EXPECT_FALSE(platform::FileExports("damaged.so", "BrixaTools_RegisterA"));
  }
}

TEST_F(RegistryTest, LogsWhyToolCannotBeLoaded) {
  Register({{FLTTYPE_STEP, "Gone"}}, "gone.so");
  EXPECT_EQ(RunStep("Gone", nullptr, {}), TFERR_NO_TOOL);
  EXPECT_THAT(TakeProblems(), ElementsAre("Failure TavFlt:1901 Filter DLL 'gone.so' not found.",
                                          HasSubstr("Cannot load Step 'Gone'")));
  EXPECT_EQ(RunStep("Create::Other", nullptr, {}), TFERR_NO_TOOL);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("Step 'Create::Other' filter entry not found")));
  EXPECT_EQ(TavFlt_LoadToolA(tool_, FLTTYPE_STEP, "Create", "Dance", nullptr, nullptr, nullptr),
            TFERR_NO_TOOL);
  EXPECT_THAT(TakeProblems(), ElementsAre(HasSubstr("1903"), HasSubstr("1900")));
}

TEST_F(RegistryTest, MapsOldFilterNames) {
  tool_->tools.GetSubkey("Remap\\OLD.DLL").Write("", "New");
  tool_->tools.GetSubkey("Remap\\OLD.DLL").Write("A.INI", "Special");
  char name[FLT_NAME_SIZE];
  const auto map = [&](const char* library, const char* file) {
    return TavFlt_RemapV31FilterA(tool_, "Remap", library, file, name) ? "none" : name;
  };
  EXPECT_STREQ(map("C:\\old.dll", "C:\\a.ini"), "Special");
  EXPECT_STREQ(map("old.dll", "b.ini"), "New");
  EXPECT_STREQ(map("Codes", nullptr), "Codes");
  EXPECT_STREQ(map("other.dll", nullptr), "none");
}

TEST_F(RegistryTest, DetectsFilterByContentThenByPattern) {
  Register(
      {{FLTTYPE_FROM, "Codes::Txt", "", "", "*.DOC, *.TXT"},
       {FLTTYPE_FROM, "Codes::Any", "", "", "*.*"},
       {FLTTYPE_FROM, "Codes::No", "", "", "*.TXT", "Answer=0"},
       {FLTTYPE_FROM, "Codes::Yes", "", "", "*.RTF", "Answer=1"},
       {FLTTYPE_FROM, "Codes::Also", "", "", "a*.*", "Answer=0", "{Transform\\CmdLine:}{Transform\\Sure:}"},
       {FLTTYPE_FROM, "Codes::Pdf", "", "", "*.PDF", "Answer=0", "{Transform\\CmdLine:}"},
       {FLTTYPE_TRANSFORM, "Sure", "", "", nullptr, "{:IsMyFile=1}"}});
  const struct {
    const char* file;
    std::vector<std::string> candidates;
    const char* left;
  } cases[] = {
      {"x/notes.txt", {"Codes::Any", "Codes", "Codes::No", "Codes::Txt", "InfobaseTerms"}, "Codes::Txt|"},
      {"notes", {"Codes::Txt", "Codes::Any", "Infobase"}, "Codes::Any|"},
      {"notes.txt", {"Codes::No"}, "Codes::No|"},
      {"notes.pdf", {"Codes::Any", "Codes::Pdf", "Codes::No"}, "Codes::Pdf|"},
      {"notes.txt", {"Codes::Any", "Codes::Pdf"}, "Codes::Any|"},
      {"notes.txt", {"Codes::Yes"}, ""},
      {"notes.rtf", {"Codes::Also", "Codes::Yes"}, "Codes::Yes|"},
      {"notes.txt", {"Codes::Also", "Codes::Yes"}, "Codes::Also|Codes::Yes|"},
  };
  for (auto one : cases) {
    std::vector<char*> names;
    for (std::string& name : one.candidates) names.push_back(name.data());
    names.push_back(nullptr);
    EXPECT_EQ(TavFlt_AutoDetectByEliminationA(tool_, one.file, names.data()), 0);
    EXPECT_EQ(Joined(names.data()), one.left) << one.file;
  }
  EXPECT_THAT(TakeProblems(), IsEmpty());
}

TEST_F(RegistryTest, GetsFileInformationWhileSessionIsInUseOrEnding) {
  std::atomic<int> answers = 0;
  std::thread asker([&, tool = tool_] {
    tagTAVFLT_FILE_INFO info;
    EXPECT_EQ(TavFlt_GetFileInfo(tool, FLTTYPE_FROM, "Infobase", "abc", nullptr, &info), TFERR_NO_TOOL);
    while (TavFlt_GetFileInfo(tool, FLTTYPE_FROM, "Codes", "abc", "{Options:Factor=2}", &info) == 0) {
      EXPECT_EQ(info.size, 6u);
      ++answers;
    }
    answers = 1000;
    EXPECT_STREQ(TavFlt_GetErrorA(), "Error, No message set");
  });
  while (answers < 20) EXPECT_EQ(RunStep("Convert", nullptr, {{"missing"}}, {{"out"}}), TFERR_NOT_FOUND);
  TavFlt_EndToolSession(std::exchange(tool_, nullptr));
  asker.join();
}

}  // namespace
}  // namespace framework
