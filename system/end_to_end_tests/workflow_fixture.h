// Fixture for tests that build a publisher's project and open the resulting infobases in the reader. The
// project has a source in every supported format.
#pragma once

#include <fstream>

#include "platform/program_launcher.h"
#include "reader/editing/tests/command_fixture.h"
#include "uikit/dialog/common_dialogs.h"
#include "uikit/progress/progress_dialog.h"

namespace reader::test {

// The constructor writes the sources and the project into the current folder before each test.
// Tests adapt them with Replace or WriteFile, then call BuildProject and open the result.
class WorkflowTest : public CommandTest {
 protected:
  static constexpr char kPassPhrase[] = "open sesame";
  static constexpr char kProtected[] =
      "{Options:ChangeSecurity=1;Security=2;Changepass=1;Passphrase=open sesame}";

  WorkflowTest() {
    for (const int32_t progress : {10020, 10022}) AllowDialog(progress);
    WriteFile("preface.def", "<LN:Title><LE:Title; BD+>");
    WriteFile("preface.tmf",
              "<DI:\"preface.def\"><RD:Title><JD:Preface>Preface"
              "<RD>Gardens reward the patient. <JL:Jump,Preface>Begin again<EL>");
    // The project doesn't list pruning.html. It is reached through this link, together with the
    // option LevelsDeep=1 in garden.atp.
    WriteFile(
        "index.html",
        "<title>Orchard</title><h1>Trees</h1><p><a href='pruning.html#winter'>Cut them</a> while they sleep."
        "<p>Drawing <img src='pear.png' alt='missing'>");
    WriteFile("pruning.html",
              "<title>Pruning</title><h1>Summer</h1><p>Water shoots come off in July."
              "<h1><a name=winter>Winter</a></h1><p>Thick branches wait for the frost."
              "<table border=1><tr><td>Quince<td>February</table>");
    // The explicit length is needed because the data contains zero bytes. One is subtracted for
    // the terminator of the literal.
    WriteFile("pear.png", {kPng, sizeof kPng - 1});
    WriteFile("letter.rtf", R"({\rtf1\ansi Dear neighbour, your {\b walnut} shades my beds.\par})");
    WriteFile("bill.wp", std::string(kWordPerfect5Head, sizeof kWordPerfect5Head - 1) +
                             "Ten sacks of compost are due.\n");
    WriteFile("diary.txt", "Die Äpfel sind früh reif.\n");
    // The order of the sources determines the order of the records, which tests rely on. The final
    // line break lets them append further lines.
    WriteFile("garden.atp",
              "/T Garden\n/N garden.tav\n/B Final Build\n"
              "/F BrixaFlatFile\npreface.tmf\n"
              "/F HTMLLocal\n/O {Options:LevelsDeep=1}\nindex.html\n"
              "/F Word97\n" WORD_FIXTURES
              "garden.doc\n"
              "/F RTF\nletter.rtf\n"
              "/F WP5x\nbill.wp\n"
              "/F Text\ndiary.txt\n");
  }

  // Replaces an existing file. The stream is closed at the end of the statement, so the bytes are
  // in the file before a program is started to read it.
  static void WriteFile(const std::string& path, std::string_view bytes) { std::ofstream(path) << bytes; }
  // Returns an empty string if the file doesn't exist, so a missing log shows up as a failed
  // comparison.
  static std::string Get(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Replaces only the first occurrence. A missing text is a failure, because the test would
  // otherwise go on with an unchanged source.
  static void Replace(const std::string& path, const std::string& from, const std::string& to) {
    std::string bytes = Get(path);
    const size_t place = bytes.find(from);
    ASSERT_NE(place, std::string::npos) << from << " in " << bytes;
    WriteFile(path, bytes.replace(place, from.size(), to));
  }

  // Runs `project_build` with these arguments.
  static testing::AssertionResult BuildProject(Texts arguments) {
    // The program itself must be the first entry, and the arguments follow.
    arguments.insert(arguments.begin(), platform::GetBuildPath("benchmarks/project_build"));
    const platform::ProgramResult result = platform::RunProgram({.arguments = arguments, .isQuiet = true});
    if (result.HasSucceeded()) return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << (result.kind == platform::ProgramResult::kKilled ? "killed by signal " : "ended with ")
           << result.code << ' ' << result.error << '\n';
  }

  // Only registers the answer, so it must be called before the action that asks for the password.
  // The function keeps just the pointer, which has to stay valid until then.
  static void EnterPassPhrase(const char* phrase = kPassPhrase) {
    ExpectDialog(uikit::kPasswordDialog, [phrase](ZWND) {
      TypeCharacters(phrase);
      PressAndReleaseKey(VK_RETURN);
    });
  }

  // Gives the focus back to the text. Normally, the window manager does this after a dialog has been closed,
  // but these tests run without one.
  static void FocusText() {
    Wnd_Activate(Frame_GetWindow());
    Wnd_SetFocus(Text());
    ProcessPendingEvents();
  }

  // Runs the query, and returns the record with the first hit.
  static uint32_t Find(const std::string& query) {
    FocusText();
    RunTypedQuery(query);
    // This can't be an ASSERT, since those need a function that returns nothing. After a failure,
    // the current record is returned even though it isn't a hit.
    EXPECT_GT(GetCount(GetViewData().documentPage).hits, 0u) << query;
    const uint32_t record = GetCurrentRecord(View());
    // The record must be read before this, while the query still determines the current one.
    TavView_ClearQuery(View(), false);
    FocusText();
    return record;
  }

  static std::string GetTextAtCaret() { return ReadStoredText(Document_GetCaretRecord(Text())); }

 private:
  // Contains zero bytes, so it has to be used with its size. As an ordinary C string it would end
  // after five bytes.
  static constexpr char kWordPerfect5Head[] = "\xFFWPC\x10\0\0\0\x01\x0A\0\x01\0\0\0\0";
  // A PNG file with a single pixel
  static constexpr char kPng[] =
      "\x89\x50\x4E\x47\x0D\x0A\x1A\x0A\x00\x00\x00\x0D\x49\x48\x44\x52\x00\x00\x00\x01\x00\x00\x00\x01"
      "\x08\x02\x00\x00\x00\x90\x77\x53\xDE\x00\x00\x00\x0C\x49\x44\x41\x54\x78\x9C\x63\x60\x68\x60\x00"
      "\x00\x01\x04\x00\x81\x70\xF6\xC7\xA5\x00\x00\x00\x00\x49\x45\x4E\x44\xAE\x42\x60\x82";
};

}  // namespace reader::test
