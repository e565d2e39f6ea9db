// For tests: a producer's project with a source of every kind, and a reader of what it builds.
#pragma once

#include <fstream>

#include "platform/program.h"
#include "reader/editing/tests/command_fixture.h"
#include "uikit/dialog/small_dialogs.h"
#include "uikit/progress/progress.h"

namespace reader::test {

// The constructor writes the sources and the project file garden.atp with relative paths, so they
// land in the current folder. A test can then alter them with Replace, build with Produce, and
// read the result through the helpers for queries and the caret.
class WaysTest : public CommandTest {
 protected:
  static constexpr char kPassPhrase[] = "open sesame";
  // Repeats the text of kPassPhrase, so both must change together, or GivePassPhrase types a
  // phrase that doesn't fit.
  static constexpr char kProtected[] =
      "{Options:ChangeSecurity=1;Security=2;Changepass=1;Passphrase=open sesame}";

  WaysTest() {
    for (const int32_t progress : {10020, 10022}) AllowDialog(progress);
    Put("preface.def", "<LN:Title><LE:Title; BD+>");
    Put("preface.tmf",
        "<DI:\"preface.def\"><RD:Title><JD:Preface>Preface"
        "<RD>Gardens reward the patient. <JL:Jump,Preface>Begin again<EL>");
    Put("index.html",
        "<title>Orchard</title><h1>Trees</h1><p><a href='pruning.html#winter'>Cut them</a> while they sleep."
        "<p>Drawing <img src='pear.png' alt='missing'>");
    // The project doesn't list this page. It is named only by the link in index.html, whose target
    // is the anchor at the second heading.
    Put("pruning.html",
        "<title>Pruning</title><h1>Summer</h1><p>Water shoots come off in July."
        "<h1><a name=winter>Winter</a></h1><p>Thick branches wait for the frost."
        "<table border=1><tr><td>Quince<td>February</table>");
    // The explicit length keeps the zero bytes inside the picture, and the 1 taken off is the null
    // that ends the literal.
    Put("pear.png", {kPng, sizeof kPng - 1});
    Put("letter.rtf", R"({\rtf1\ansi Dear neighbour, your {\b walnut} shades my beds.\par})");
    // The head contains zero bytes too. Without its length, the string would stop after 5 of the
    // 16 bytes.
    Put("bill.wp",
        std::string(kWordPerfect5Head, sizeof kWordPerfect5Head - 1) + "Ten sacks of compost are due.\n");
    Put("diary.txt", "Die Äpfel sind früh reif.\n");
    // Each line with /F gives the kind of the sources listed after it, so a new source belongs
    // below the line of its kind. The Word document is the only one that isn't written here; it
    // comes from WORD_FIXTURES.
    Put("garden.atp",
        "/T Garden\n/N garden.tav\n/B Final Build\n"
        "/F BrixaFlatFile\npreface.tmf\n"
        "/F HTMLLocal\n/O {Options:LevelsDeep=1}\nindex.html\n"
        "/F Word97\n" WORD_FIXTURES
        "garden.doc\n"
        "/F RTF\nletter.rtf\n"
        "/F WP5x\nbill.wp\n"
        "/F Text\ndiary.txt\n");
  }

  // Replaces an existing file. The stream is a temporary that closes at the end of the statement,
  // so the bytes can be read as soon as this returns.
  static void Put(const std::string& path, std::string_view bytes) { std::ofstream(path) << bytes; }
  static std::string Get(const std::string& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Changes only the first occurrence. If there is none, the file stays as it is and the failure
  // ends this function, but not the test that called it.
  static void Replace(const std::string& path, const std::string& from, const std::string& to) {
    std::string bytes = Get(path);
    const size_t place = bytes.find(from);
    ASSERT_NE(place, std::string::npos) << from << " in " << bytes;
    Put(path, bytes.replace(place, from.size(), to));
  }

  // The arguments of `project_build`.
  static testing::AssertionResult Produce(Texts arguments) {
    // The program itself goes in front of its arguments. The list was passed by value, so the
    // caller's own doesn't change.
    arguments.insert(arguments.begin(), platform::BuiltFile("benchmarks/project_build"));
    const platform::ProgramResult result = platform::RunProgram({.arguments = arguments, .isQuiet = true});
    if (result.Succeeded()) return testing::AssertionSuccess();
    return testing::AssertionFailure()
           << (result.kind == platform::ProgramResult::kKilled ? "killed by signal " : "ended with ")
           << result.code << ' ' << result.error << '\n';
  }

  // Must be called before the step that opens the dialog. The handler keeps only the pointer, so
  // the phrase has to live until the dialog appears, as a literal does.
  static void GivePassPhrase(const char* phrase = kPassPhrase) {
    OnDialog(uikit::kPasswordDialog, [phrase](ZWND) {
      Type(phrase);
      Press(VK_RETURN);
    });
  }

  // Without a window manager, nobody gives the text the focus back after a dialog.
  static void ToText() {
    Wnd_Activate(Frame_GetWindow());
    Wnd_SetFocus(Text());
    Settle();
  }

  // Types the query into the box, and answers the record of its first hit.
  static uint32_t Find(const std::string& query) {
    ToText();
    Ask(query);
    // Doesn't stop at a query without hits, so the query is cleared and the focus returned even
    // then; the record answered in that case is no hit.
    EXPECT_GT(GetCount(Record().documentPage).hits, 0u) << query;
    // Read before the query is cleared, while the view still stands at its hit.
    const uint32_t record = RecordIn(View());
    TavView_ClearQuery(View(), false);
    ToText();
    return record;
  }

  static std::string TextAtCaret() { return StoredText(Document_GetCaretRecord(Text())); }

 private:
  static constexpr char kWordPerfect5Head[] = "\xFFWPC\x10\0\0\0\x01\x0A\0\x01\0\0\0\0";
  // A PNG of one pixel.
  static constexpr char kPng[] =
      "\x89\x50\x4E\x47\x0D\x0A\x1A\x0A\x00\x00\x00\x0D\x49\x48\x44\x52\x00\x00\x00\x01\x00\x00\x00\x01"
      "\x08\x02\x00\x00\x00\x90\x77\x53\xDE\x00\x00\x00\x0C\x49\x44\x41\x54\x78\x9C\x63\x60\x68\x60\x00"
      "\x00\x01\x04\x00\x81\x70\xF6\xC7\xA5\x00\x00\x00\x00\x49\x45\x4E\x44\xAE\x42\x60\x82";
};

}  // namespace reader::test
