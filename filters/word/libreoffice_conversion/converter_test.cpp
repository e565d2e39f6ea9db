// Tests the import filter that converts Word documents with LibreOffice, using the built framework. In all
// tests except the last one, a script replaces LibreOffice.
#include <gmock/gmock.h>

#include "filters/filter_framework_interface.h"
#include "filters/kit/testing/fake_option_page.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/word/libreoffice_conversion/libreoffice_based_import_filter.h"
#include "filters/word/model/file_recognition.h"
#include "filters/word/testing/document_builder.h"

namespace word::converter {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

// Runs the filter W2K through the framework, as an application would, and checks the resulting
// text, the log and what is left on the disk. `Play` puts a script in place of LibreOffice, and
// must come before `Convert` in tests that don't use the real program. The scripts leave files
// such as "arguments", "settings" and "process" in the current folder, where the tests read them.
// `TearDown` also checks after each test that no temporary files remain.
class ConverterTest : public flt::FilterFixture {
 protected:
  void SetUp() override {
    // The space and the percent sign show whether the path is encoded correctly in the URL of the
    // profile.
    for (const char* folder : {"bin", "t 100%", "kept"}) fs::create_directory(folder);
    setenv("TEMP", (folder_ + "/t 100%").c_str(), 1);
    WriteTestFile("in.doc", "document");
    ASSERT_EQ(TavFlt_BeginToolSession(nullptr, nullptr, 0x409, &tools_), 0);
    TavFlt_RegisterLogCallBackA(
        tools_,
        [](void* log, const char* text, FLTLOGTYPE) {
          *static_cast<std::string*>(log) += flt::ToStringView(text);
        },
        &log_);
  }
  void TearDown() override {
    // The check comes after the end of the session, when even the files of a stopped program must
    // be gone. The environment belongs to the whole process, so it is restored for later tests.
    TavFlt_EndToolSession(tools_);
    EXPECT_TRUE(fs::is_empty("t 100%"));
    unsetenv("TEMP");
    setenv("PATH", path_.c_str(), 1);
  }

  // Installs a script that replaces LibreOffice. Its eighth argument is the output folder.
  void Play(const std::string& script) {
    // The script needs the original `PATH` to find commands such as `cp` and `sleep`, because the
    // test's own `PATH` is reduced to the folder "bin". That also keeps an installed LibreOffice
    // from being found there.
    WriteTestFile("bin/soffice", "#!/bin/sh\nPATH=" + path_ + "\n" + script);
    fs::permissions("bin/soffice", fs::perms::owner_all);
    setenv("PATH", (folder_ + "/bin").c_str(), 1);
  }

  // Returns the converted text, or the error code if the conversion fails.
  std::string Convert(const std::string& options = {}, const char* file = "in.doc") {
    const std::string own = "{Options:" + options + "}";
    const tagFLTFILENODE from{.file = file, .tool = "W2K", .options = own.c_str()},
        to{.file = "out.rtf", .tool = "RTF"};
    const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = &from},
        output{.kind = STEPIO_FILE, .first = &to};
    _FLTBUILDINFO build;
    // `ReportsEveryFailure` converts repeatedly, and each message must come from the latest call.
    log_.clear();
    const int32_t result = TavFlt_DoStepA(tools_, "Convert", nullptr, 0, &build, &input, &output);
    return result ? std::to_string(result) : Get("out.rtf");
  }

  // Reports whether the process whose ID the script has written to a file ends within ten seconds.
  static bool Ends() {
    const std::string state = "/proc/" + std::to_string(flt::ParseLeadingNumber(Get("process"))) + "/stat";
    // 1000 tries of 10 ms make ten seconds. A process that has ended but still has an entry is in
    // state Z instead of S, so it counts as ended, too.
    for (int tries = 0; tries < 1000; ++tries, usleep(10'000))
      if (Get(state).find("(sleep) S") == std::string::npos) return true;
    return false;
  }

  const std::string path_ = getenv("PATH");
  tagTOOLSESSION* tools_ = nullptr;
  std::string log_;
};

// Writes a "|" after each argument. The settings are next to the output folder, in the profile,
// and are copied because the profile is temporary.
constexpr char kWorks[] = R"(printf '%s|' "$@" > arguments; cp "$8"/../profile/user/*.xcu settings
printf '%s' '{\rtf1 roses\par}' > "$8/in.rtf")";
// The shell waits for a child process, so stopping the shell alone isn't enough: `Ends` looks at
// the child. Its 600 seconds are far longer than `Ends` waits, so it can't end by itself in time.
// The file "left" tests the removal of temporary files.
constexpr char kHangs[] = "touch \"$TMPDIR/left\"; sleep 600 & echo $! > process; wait";

TEST_F(ConverterTest, ImportsConvertedFileWithOptions) {
  Play(kWorks);
  EXPECT_THAT(Convert(), HasSubstr("roses"));
  // "t 100%" becomes "t%20100%25". The dots between the arguments match the "|" that the script
  // writes.
  EXPECT_THAT(
      Get("arguments"),
      testing::MatchesRegex("-env:UserInstallation=file://.*/t%20100%25/.*/profile.--headless.--norestore."
                            "--nolockcheck.--convert-to.rtf:Rich Text Format.--outdir./.*/out./.*/in.doc."));
  EXPECT_THAT(Get("settings"), HasSubstr("DisableMacrosExecution"));
  EXPECT_THAT(Convert("Stylesheet=1"), testing::AllOf(HasSubstr("{\\rtf"), testing::Not(HasSubstr("roses"))));

  EXPECT_THAT(Convert("KeepTempFilesDirectory=kept;UseDocumentBasedFileNamingForTempFiles=1"),
              HasSubstr("roses"));
  // This is the script's output itself, not the RTF file that the framework has written from it.
  EXPECT_EQ(Get("kept/in.doc.W2K"), "{\\rtf1 roses\\par}");
  EXPECT_THAT(Convert("KeepTempFilesDirectory=kept"), HasSubstr("roses"));
  // Without naming by document, the file gets a unique name, so it is added to "in.doc.W2K"
  // instead of replacing it.
  EXPECT_EQ(std::distance(fs::directory_iterator("kept"), {}), 2);

  const uikit::Key variant = tools_->tools.GetSubkey("FromFlt\\RTF::W2K");
  EXPECT_EQ(variant.Read("Hidden"), "1");
  EXPECT_EQ(variant.GetSubkey("ChainFlt\\Remapper").Read(), "0");
}

TEST_F(ConverterTest, ReportsEveryFailure) {
  // The first two scripts leave no file that starts with "{\rtf", whatever their exit code. With
  // `WSAF=2`, the program isn't even started, because only format 6 is supported. In the fourth
  // case, the conversion succeeds, but the result can't be moved to the missing folder.
  const struct {
    const char *script, *options, *message;
  } kCases[] = {
      {"exit 0", "", "Unable to open the Microsoft Word document 'in.doc'"},
      {"echo other > \"$8/in.rtf\"; exit 1", "", "Unable to open"},
      {kWorks, "WSAF=2", "Unable to save"},
      {kWorks, "KeepTempFilesDirectory=missing", "Unable to save"},
      {kHangs, "W2kConversionTimeout=1", "timeout period of '1' seconds"},
  };
  for (const auto& [script, options, message] : kCases) {
    Play(script);
    // `Parse` returns the same code for all these failures, so only the message tells them apart.
    EXPECT_EQ(Convert(options), "-901");
    EXPECT_THAT(log_, HasSubstr(message));
  }
  // The script that hangs is the last case, so "process" contains the ID of its child.
  EXPECT_TRUE(Ends());
}

TEST_F(ConverterTest, ReportsErrorsInConvertedFileForTheDocument) {
  // The closing brace is missing, but the start is enough for the converter to accept the file.
  // The RTF filter then finds the error, and the log must name in.doc rather than the temporary
  // file.
  Play("printf '%s' '{\\rtf1 roses' > \"$8/in.rtf\"");  // for example, because the disk is full
  EXPECT_THAT(Convert(), HasSubstr("roses"));
  EXPECT_THAT(log_, HasSubstr("in.docError FRRTF:2106"));
}

TEST_F(ConverterTest, FindsTheRightFilterForEachFile) {
  using test::DocumentBuilder;
  const auto word = [](test::Version version, uint16_t flags = 0, const char* changes = "x") {
    return DocumentBuilder{
        .version = version, .text = {{u"a\r"}}, .flags = flags, .changes = flags ? changes : ""}
        .BuildFile();
  };
  constexpr uint16_t kFast = 4, kFastAndEncrypted = 0x104;
  // `filter` is expected while LibreOffice is present, `withoutOffice` after its removal.
  // Fast-saved files go to W2K only if they contain changes and aren't encrypted. Strings with
  // null bytes need an explicit length. "roses" has no "<" and no byte below a tab, so W2K rejects
  // it as plain text; the XML document has "<" in its first four bytes, so W2K may claim it.
  const struct {
    std::string bytes;
    const char *filter, *withoutOffice, *advice;
  } kCases[] = {
      {word(test::kWord97), "Word97", "Word97", "'MS Word 97'"},
      {word(test::kWord6), "Word27", "Word27", "'MS Word 2.0-7.0'"},
      {word(test::kWord97, kFastAndEncrypted), "Word97", "Word97", "'MS Word 97'"},
      {word(test::kWord97, kFast), "W2K", "Word97", "needs LibreOffice Writer to read 'in.doc'"},
      {word(test::kWord97, kFast, ""), "Word97", "Word97", "'MS Word 97'"},
      {word(test::kWord2, kFast), "W2K", "Word27", "needs LibreOffice"},
      {"{\\rtf1 a}", "RTF", "RTF", "'Rich Text Format'"},
      {"<html><p>a", "HTMLLocal", "HTMLLocal", "with the filter"},
      {std::string("\xFFWPC\x10\0\0\0\x01\x0A\0\1\0\0\0\0", 16), "WP5x", "WP5x", "with the filter"},
      {std::string("PK\3\4\0\0\1", 7), "W2K", "", "needs LibreOffice"},
      {"<?xml?><w:wordDocument>", "W2K", "TableText Text Text::Ascii Text::UnWrap", "'Generic Text'"},
      {"roses\n", "TableText Text Text::Ascii Text::UnWrap", "TableText Text Text::Ascii Text::UnWrap",
       "'Generic Text'"},
  };
  // Returns the names of the filters that remain after detection, separated by spaces. Detection
  // shortens the null-terminated list in place, and the names are copied before the list is
  // destroyed.
  const auto claimants = [&] {
    char** filters = nullptr;
    TavFlt_CreateToolListA(tools_, FLTTYPE_FROM, "URL", 0, &filters, nullptr, nullptr, nullptr);
    TavFlt_AutoDetectByEliminationA(tools_, "in.doc", filters);
    std::string names;
    for (char** filter = filters; *filter; ++filter)
      names += (names.empty() ? "" : " ") + std::string(*filter);
    TavFlt_DestroyToolListA(filters, nullptr, nullptr);
    return names;
  };
  for (const auto& [bytes, filter, withoutOffice, advice] : kCases) {
    SCOPED_TRACE(filter + std::string(advice));
    WriteTestFile("in.doc", bytes);
    Play(kWorks);
    EXPECT_EQ(claimants(), filter);
    fs::remove("bin/soffice");
    EXPECT_EQ(claimants(), withoutOffice);
    // `Convert` names W2K explicitly, so the filter runs even though detection no longer offers
    // it. For fast-saved documents, it asks for LibreOffice without looking for another filter,
    // although `claimants` still finds one.
    EXPECT_EQ(Convert(), "-901");
    EXPECT_THAT(log_, HasSubstr(advice));
  }
}

TEST_F(ConverterTest, StopsLibreOfficeWhenCanceled) {
  Play(kHangs);
  // Cancels only after the script has written the ID of its child; otherwise there might be no
  // process to check. No timeout is set, so only the cancellation can stop the script.
  tools_->status = [](void*, uint32_t, uint32_t, const char*, const char*) {
    return flt::ParseLeadingNumber(Get("process")) ? FLTSTATUS_STOP : FLTSTATUS_CONTINUE;
  };
  EXPECT_EQ(Convert(), "-906");
  EXPECT_TRUE(Ends());
}

TEST_F(ConverterTest, OptionsPageShowsCurrentOptions) {
  flt::FakeOptionPage page(&tool_, GetOptionPages, "{Options:Stylesheet=1}");
  EXPECT_TRUE(page[10181].checked && !page[10179].enabled);
  // "Styles only" and "no style definitions" exclude each other. The first click clears 10178,
  // which enables 10179; the second checks 10179, which disables 10178.
  page.Click(10178);
  page.Click(10179);
  page.Type(10186, "30");
  EXPECT_FALSE(page[10178].enabled);
  EXPECT_THAT(page.ClickOk(),
              testing::AllOf(HasSubstr("NoStyleDefinitions=1"), HasSubstr("W2kConversionTimeout=30")));
}

TEST_F(ConverterTest, ConvertsDocumentWithLibreOffice) {
  if (FindOffice().empty()) GTEST_SKIP() << "LibreOffice is not installed";
  // In a URL, "#" would start a fragment and spaces would have to be encoded. The name shows that
  // the document's path reaches LibreOffice intact.
  fs::copy_file(FIXTURES "garden.doc", "my #1 garden.doc");
  EXPECT_THAT(Convert("", "my #1 garden.doc"), HasSubstr("Dog rose")) << log_;
}

}  // namespace
}  // namespace word::converter
