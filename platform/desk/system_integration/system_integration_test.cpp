/*
 * Checks clipboard exchange, PDF and printer output, screen reader support and window activation,
 * largely by comparing the results with what external programs find. The tests based on
 * `ExchangeTest` call the library inside the test process and examine the files, accessible
 * objects and clipboard data that result. Those based on `DisplayTest` run a separate program on a
 * virtual desktop, send it real keys, and learn what it did from its log and from X tools. Both
 * kinds run shell commands through `GetOutput`. Since the log is searched from its beginning, a
 * display test has to wait for text that earlier steps can't have written already.
 */
#include <fcntl.h>
#include <gmock/gmock.h>

#include <malloc.h>
#include <signal.h>
#include <sys/resource.h>

#include <QAccessible>
#include <QComboBox>
#include <QLineEdit>
#include <QSpinBox>
#include <fstream>
#include <list>
#include <random>
#include <set>

#include "platform/clock.h"
#include "platform/desk/accessibility.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/printing.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/system_integration/print_spooler.h"
#include "platform/desk/testing/announcement_recorder.h"
#include "platform/desk/testing/probe_window.h"
#include "platform/file.h"

namespace desk::test {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class ExchangeTest : public ProbeTest {};

// Runs a shell command and returns what it writes to standard output, including zero bytes.
// Standard error is captured only if the command redirects it, and the exit status is dropped, so
// a command that needs it has to print `$?`. The call returns when the last process that holds the
// pipe has closed it.
std::string GetOutput(const std::string& command) {
  FILE* pipe = popen(command.c_str(), "r");
  std::string output;
  // `byte` has to be an `int`, so that the byte 0xFF remains different from `EOF`.
  for (int byte; (byte = fgetc(pipe)) != EOF;) output += static_cast<char>(byte);
  pclose(pipe);
  return output;
}

// Nested offers add to the same `OfferedData`, because only the outermost `ClipOffer` creates it.
// Only that one can publish it, too: `Commit` returns early while more than one offer is open.
TEST_F(ExchangeTest, RendersCopiedDataOnceOnDemandAndMergesNestedOffers) {
  const uint32_t own = Clip_RegisterFormat("Brixa Document Format");
  EXPECT_EQ(Clip_MimeType(own), "application/x-brixa-document-format");
  int renderings = 0;
  {
    ClipOffer offer;
    // The explicit length keeps the zero byte and what follows it. The test needs both this byte
    // and 0xFF to prove that binary data isn't cut off or converted.
    offer.Add(own, [&] { return ++renderings, std::string("a\0\xFF", 3); });
    // This text is changed when it is read, not when it is offered: the letter and its separate
    // accent are combined into one character, and the line break becomes a plain "\n".
    offer.Add(CF_TEXT, "a\u0308\r\nb");
    {
      ClipOffer inner;
      inner.AddPicture([] { return Canvas({3, 2}, kWhite).ToPicture(); });
      inner.Commit();
    }
    // The inner `Commit` found two open offers and did nothing, so the picture isn't on the
    // clipboard yet.
    EXPECT_FALSE(Clip_HasFormat(CF_DIB));
    offer.Commit();
  }
  // The temporary offer is destroyed at the end of this statement. The count of open offers drops
  // to 0, which discards the text and leaves the committed data alone.
  ClipOffer().Add(CF_TEXT, "never committed");

  // The order is that of the `Add` calls. `AddPicture` adds two types, but `FindFormat` maps both
  // to `CF_BITMAP`, which is listed once.
  EXPECT_THAT(Clip_Formats(), ElementsAre(own, CF_TEXT, CF_BITMAP));
  EXPECT_EQ(Clip_GetData(CF_TEXT), "ä\nb");
  EXPECT_EQ(Clip_GetData(CF_METAFILEPICT), std::nullopt);
  // `CF_DIB` stands for the same PNG type as `CF_BITMAP`, so the returned bytes are a PNG file and
  // not a bitmap header with pixels.
  EXPECT_EQ(Picture::FromBytes(Clip_GetData(CF_DIB).value_or("")).Size(), (ZSIZE{3, 2}));
  EXPECT_EQ(renderings, 0);
  // Nobody requests the program's own format here, so the one rendering that is expected next has
  // to come from running and leaving the message loop.
  Loop_Quit();
  Loop_Run();
  EXPECT_EQ(renderings, 1);
  // Reading the data now must return the kept result. The render function was given up at its
  // first call, so the count stays at 1.
  EXPECT_EQ(Clip_GetData(own), std::string("a\0\xFF", 3));
  EXPECT_EQ(renderings, 1);
}

TEST_F(ExchangeTest, InsertsJpegFilesUnchangedIntoPdfFiles) {
  std::mt19937 random(1);
  const auto make = [&](const char* name, QImage::Format format) {
    QImage image(300, 200, format);
    // Random pixels hardly compress, which makes the JPEG files large enough for the size check
    // below to be meaningful. The fixed seed gives the same pictures in each run.
    std::generate_n(image.bits(), image.sizeInBytes(), std::ref(random));
    image.save(name, "JPEG");
    std::ostringstream bytes;
    bytes << std::ifstream(name).rdbuf();
    return bytes.str();
  };
  const std::string color = make("color", QImage::Format_RGB32),
                    gray = make("gray", QImage::Format_Grayscale8);
  const ZDC job = Print_BeginDocument({.file = "a.pdf"}, "");
  Print_StartPage(job);
  for (const std::string& file : {color, gray, color})
    EXPECT_TRUE(Print_DrawJpeg(job, {0, 0, 3000, 2000}, file));
  // The first 100 bytes are not a complete JPEG file. The job has to refuse them and still be able
  // to finish.
  EXPECT_FALSE(Print_DrawJpeg(job, {0, 0, 3000, 2000}, color.substr(0, 100)));
  ASSERT_TRUE(Print_FinishDocument(job));

  // With `-all`, pdfimages writes JPEG data as it is stored in the PDF file, and cmp prints
  // nothing for equal files. A picture that was decoded and compressed again would differ.
  EXPECT_EQ(
      GetOutput("pdfimages -all a.pdf a && cmp color a-000.jpg && cmp gray a-001.jpg && cmp color a-002.jpg"),
      "");
  // The color picture is drawn twice but may be stored only once. One copy leaves half its size
  // for the rest of the file, while two copies would exceed the limit.
  EXPECT_LT(std::filesystem::file_size("a.pdf"), color.size() * 3 / 2 + gray.size());
  EXPECT_EQ(GetOutput("pdftoppm -r 10 a.pdf page 2>&1"), "");  // pdftoppm prints nothing if the file is
                                                               // intact
}

TEST_F(ExchangeTest, StoresAPictureThatIsOnEveryPageOnce) {
  std::mt19937 random(1);
  std::vector<uint32_t> pixels(300 * 200);
  // The top byte makes each pixel opaque. The other bits are random, so that compression can't
  // hide repeated copies from the size check.
  for (uint32_t& pixel : pixels) pixel = 0xFF000000 | random();
  const ZDC job = Print_BeginDocument({.file = "a.pdf"}, "");
  for (int page = 0; page < 10; ++page) {
    Print_StartPage(job);
    // The picture is created again from the same pixels for each page, so the job has to recognize
    // equal contents and can't rely on the caller passing the same object.
    Draw_Picture(job, Picture::FromPixels({300, 200}, pixels), {0, 0, 3000, 2000});
  }
  // Flipping one bit of one pixel gives a different picture, which must not be mistaken for the
  // stored one.
  pixels[0] ^= 1;
  Draw_Picture(job, Picture::FromPixels({300, 200}, pixels), {0, 2000, 3000, 4000});
  ASSERT_TRUE(Print_FinishDocument(job));
  // Column 11 is the number of the PDF object that holds the picture, and the condition on column
  // 3 skips the heading and any masks. Eleven drawn pictures must lead to two different objects.
  EXPECT_EQ(GetOutput("pdfimages -list a.pdf | awk '$3 == \"image\" {print $11}' | sort -u | wc -l"), "2\n");
  // Each picture has 60,000 pixels of 4 bytes, so the limit is 720,000 bytes. Two pictures fit,
  // but eleven copies of random pixels would not.
  EXPECT_LT(std::filesystem::file_size("a.pdf"), 3 * pixels.size() * sizeof pixels[0]);
}

TEST_F(ExchangeTest, WritesPdfFilesWithTextAtTheMeasuredPositions) {
  UseRealFonts();
  const ZDC job = Print_BeginDocument({.file = "f\xFCr.pdf", .paper = "A4", .landscape = true}, "Title");
  ASSERT_TRUE(job);
  const int32_t inch = Draw_Resolution(job);
  // The long side of A4 is 297 mm, or 11.69 inches. It is the width here because the page is in
  // landscape format.
  EXPECT_NEAR(Print_GetPageMeasures(job).paper.width, 11.69 * inch, 5);
  const Font font({"Times New Roman", PointsToPixels(12, inch)});
  Draw_Save(job);
  // The origin is moved once, before the first page. The position measured on the second page
  // below shows that the shift must survive the change of pages.
  Draw_Translate(job, inch, inch);
  // The strings use one byte per character, as in Windows-1252, where 0x93 and 0x94 are curly
  // quotation marks. The last literal is split because the compiler would otherwise read the "e"
  // as another digit of `\xDF`.
  for (const char* text : {"First \x93page\x94",
                           "Gr\xFC\xDF"
                           "e"}) {
    ASSERT_TRUE(Print_StartPage(job));
    Draw_Text(job, font, {}, text, Style_Color(job, SystemColor::kWindowText));
    ASSERT_TRUE(Print_EndPage(job));
  }
  // Until the job is finished, nothing may exist under the final name.
  EXPECT_FALSE(std::filesystem::exists("f\xFCr.pdf"));
  ASSERT_TRUE(Print_FinishDocument(job)) << Print_GetErrorText();

  // pdftotext ends each page with a form feed, which shows where the pages were divided. The
  // wildcard avoids having to spell the non-ASCII file name in the shell.
  EXPECT_EQ(GetOutput("pdftotext f*r.pdf - | tr -d '\\n'"), "First “page”\fGrüße\f");
  // Reads the left and right edges of the word on page 2. In the sed expression, the dot after
  // each equals sign skips the quotation mark.
  const std::string last = GetOutput(
      "pdftotext -bbox -f 2 f*r.pdf - | sed -n 's/.*xMin=.\\([0-9.]*\\).*xMax=.\\([0-9.]*\\).*/\\1 \\2/p'");
  double left = 0, right = 0;
  std::istringstream(last) >> left >> right;
  // PDF coordinates are in points, 72 to the inch, so the shift by one inch appears as 72. The
  // width of the text is converted from device units in the same way.
  EXPECT_NEAR(left, 72, 0.1);
  EXPECT_NEAR(right - left,
              font.Width("Gr\xFC\xDF"
                         "e") *
                  72 / inch,
              0.1);
}

// The variables are listed by precedence: `LC_ALL` overrides `LC_PAPER`, which overrides `LANG`,
// and an empty value is passed over. In the first case, German paper settings therefore win over
// an American language and give A4. In the third, `LC_ALL` names Canada, so the German `LC_PAPER`
// has no effect.
TEST_F(ExchangeTest, UsesThePaperSizeOfTheCountryAndNotOfTheLanguage) {
  const char* const kVariables[] = {"LC_ALL", "LC_PAPER", "LANG"};
  const struct {
    const char *values[3], *paper;
  } kCases[] = {{{"", "de_DE.UTF-8", "en_US.UTF-8"}, "A4"},
                {{"", "", "en_US.UTF-8"}, "Letter"},
                {{"en_CA", "de_DE.UTF-8", "en_GB"}, "Letter"},
                {{"", "", ""}, "A4"}};
  std::vector<std::string> before;
  // A variable that isn't set is read as an empty string, and is therefore set to an empty value
  // at the end.
  for (const char* variable : kVariables) before.push_back(qgetenv(variable).toStdString());
  for (const auto& [values, paper] : kCases) {
    for (size_t i = 0; i < std::size(kVariables); ++i) setenv(kVariables[i], values[i], 1);
    EXPECT_EQ(Print_GetSelectedPaper({.file = "a.pdf"}).id, paper);
  }
  for (size_t i = 0; i < std::size(kVariables); ++i) setenv(kVariables[i], before[i].c_str(), 1);
}

TEST_F(ExchangeTest, LeavesNoFileAfterACanceledOrFailedJob) {
  // One job would replace an existing file and the other would create a new one. Canceling must
  // keep the old contents in the first case and leave nothing in the second.
  std::ofstream("old.pdf") << "old";
  for (const char* name : {"old.pdf", "new.pdf"}) {
    const ZDC job = Print_BeginDocument({.file = name}, "");
    Print_StartPage(job);
    Draw_Fill(job, {0, 0, 9, 9}, kBlack);
    Print_AbortDocument(job);
  }
  // `-A` also lists hidden files, so a temporary file that was left behind would be noticed.
  EXPECT_EQ(GetOutput("ls -A; cat old.pdf"), "old.pdf\nold");
  EXPECT_EQ(Print_BeginDocument({.file = "missing/a.pdf"}, ""), nullptr);
  EXPECT_NE(Print_GetErrorText(), "");
  EXPECT_EQ(Print_GetFileError(), platform::kPathNotFound);
}

TEST_F(ExchangeTest, StopsWaitingForAPrinterWhenTheUserCancels) {
  const std::string path = getenv("PATH");
  std::filesystem::create_directory("bin");
  // The folder comes first in the search path, so that the script written below is found instead
  // of the system's `lp`.
  setenv("PATH", (std::filesystem::absolute("bin").string() + ":" + path).c_str(), 1);
  // Replaces `lp` with the given script, spools a document, and returns "done" or the error text.
  // The callback is asked whether to go on waiting: with `maxCalls` = 3, it agrees twice and
  // cancels at the third call.
  const auto spool = [](const char* script, int maxCalls = 1000) {
    std::ofstream("bin/lp") << "#!/bin/sh\n" << script;
    std::filesystem::permissions("bin/lp", std::filesystem::perms::owner_all);
    std::string error;
    int asked = 0;
    // An empty document is enough, because none of the scripts reads its input.
    const bool isDone = SpoolDocument(
        open("/dev/null", O_RDONLY | O_CLOEXEC), {}, [&] { return ++asked < maxCalls; }, &error);
    return isDone ? "done" : error;
  };
  EXPECT_EQ(spool("exit 0"), "done");
  EXPECT_EQ(spool("echo no paper >&2; exit 1"), "no paper");
  const uint64_t start = platform::GetMonotonicMilliseconds();
  // `exec` makes the sleeping program take the place of the shell, so there is just one process to
  // stop. Canceling is not a failure to report, hence the empty error text.
  EXPECT_EQ(spool("exec sleep 60", 3), "");
  EXPECT_LT(platform::GetMonotonicMilliseconds() - start, 10'000);
  setenv("PATH", path.c_str(), 1);
}

TEST_F(ExchangeTest, StoresJobsOnDiskAndFailsIfTheDiskIsFull) {
  std::mt19937 random(1);
  std::vector<uint32_t> pixels(1000 * 1000);
  std::ranges::generate(pixels, random);
  const Picture picture = Picture::FromPixels({1000, 1000}, pixels);
  // Adds the blocks that malloc maps separately to those in its main area. Large buffers such as
  // pixel data are usually mapped, and would be missed otherwise.
  const auto used = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
  for (const bool isFull : {false, true}) {
    const ZDC job = Print_BeginDocument({.file = "a.pdf"}, "");
    Print_StartPage(job);
    // Exceeding the file size limit raises this signal, which would terminate the test. While it
    // is ignored, the write fails with an error that the job can handle.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Only the soft limit is lowered, since a process without privileges couldn't raise the hard
    // limit again. The 20,000 bytes are far too few for 4 MB of random pixels.
    const rlimit small{isFull ? 20000 : usual.rlim_cur, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const size_t before = used();
    Draw_Picture(job, picture, {0, 0, 3000, 3000});
    // `pixels.size()` counts pixels, not bytes. Memory may thus grow by less than 1 MB, a quarter
    // of the picture's size, which is possible only if the job doesn't keep a full copy in memory.
    EXPECT_LT(used(), before + pixels.size());
    EXPECT_EQ(Print_FinishDocument(job), !isFull);
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
    // `remove` returns whether there was a file, so this both cleans up after the successful job
    // and checks that the failed one left nothing.
    EXPECT_EQ(std::filesystem::remove("a.pdf"), !isFull);
  }
  EXPECT_EQ(Print_GetFileError(), platform::kDiskFull);
}

#ifndef __SANITIZE_ADDRESS__  // the address sanitizer needs more address space than this test allows
TEST_F(ExchangeTest, CancelsAJobWhenThereIsNoMemoryLeft) {
  const ZDC job = Print_BeginDocument({.file = "a.pdf"}, "");
  Print_StartPage(job);
  rlimit usual{};
  getrlimit(RLIMIT_AS, &usual);
  size_t pages = 0;
  // The first number in this file is the size of the whole address space in pages, which is the
  // quantity that `RLIMIT_AS` limits.
  std::ifstream("/proc/self/statm") >> pages;
  // Leaves 8 MB above the current use, so that the loop below reaches the limit after a few blocks
  // of 1 MB.
  const rlimit small{pages * sysconf(_SC_PAGESIZE) + (8 << 20), usual.rlim_max};
  setrlimit(RLIMIT_AS, &small);
  std::list<std::string> taken;
  EXPECT_THROW(while (true) taken.emplace_back(1 << 20, 'x'), std::bad_alloc);
  // Free a little memory. Without any, Qt would terminate the program instead of reporting an error.
  taken.resize(taken.size() - 3);
  // Starting another job must fail with a null result rather than an exception, and the job that
  // is already open must still be cancelable while memory is short.
  EXPECT_EQ(Print_BeginDocument({.file = "b.pdf"}, ""), nullptr);
  Print_AbortDocument(job);
  setrlimit(RLIMIT_AS, &usual);
}
#endif

TEST_F(ExchangeTest, AnnouncesTheSelectedItemOfADropDownList) {
  AnnouncementRecorder notices;
  QComboBox choice;
  // The object is requested while the list is still empty, so its description must follow later
  // changes rather than be a copy from this moment.
  const QAccessibleInterface* seen = QAccessible::queryAccessibleInterface(&choice);
  ProcessPendingEvents();
  choice.addItems({"None", "Single"});
  EXPECT_EQ(seen->text(QAccessible::Description), "None");
  choice.show();
  choice.activateWindow();
  choice.setFocus();
  ProcessPendingEvents();
  // Filling, showing and focusing the list must not produce an announcement of its own. Only the
  // change of the selection by key does.
  EXPECT_THAT(notices.TakeAnnouncements(), testing::IsEmpty());
  PressAndReleaseKey(VK_DOWN);
  EXPECT_EQ(seen->text(QAccessible::Description), "Single");
  EXPECT_THAT(notices.TakeAnnouncements(), ElementsAre("Single"));
}

TEST_F(ExchangeTest, DescribesTextAndLinesToScreenReaders) {
  const ZWND window = Open("Probe");
  AccessInfo info{
      .role = AccessRole::kDocument, .name = "Law", .text = "one tw\xF6", .caret = 4, .anchor = 7};
  // The describer refers to `info` itself. The test can therefore change the fields and call
  // `Access_NotifyInfoChanged` to present a new state.
  Access_SetDescriber(window, [&] { return info; });
  QAccessibleInterface* seen = QAccessible::queryAccessibleInterface(Wnd_Widget(window));
  ASSERT_TRUE(seen->textInterface());
  int start = 0, end = 0;
  // The caret at 4 lies before the anchor at 7, as after selecting backwards. The reported range
  // must still run from the smaller to the larger position.
  seen->textInterface()->selection(0, &start, &end);
  EXPECT_EQ(seen->textInterface()->text(start, end), QString("twö"));
  EXPECT_EQ(seen->text(QAccessible::Name), "Law");

  info.text.insert(4, "or ");
  // Lines are given by their start and runs by their exclusive end. In "one or twö", the second
  // line begins at 7, and the second run covers positions 4 to 9. The lowest byte of the color is
  // red, so 0x2010FF becomes rgb(255,16,32).
  info.lines = {0, 7};
  info.runs = {{.end = 4},
               {.end = 10, .font = {.face = "Arial", .size = 12, .bold = true}, .backgroundColor = 0x2010FF}};
  Access_NotifyInfoChanged(window);
  EXPECT_EQ(seen->text(QAccessible::Value), QString("one or twö"));
  EXPECT_EQ(seen->textInterface()->textAtOffset(8, QAccessible::LineBoundary, &start, &end), QString("twö"));
  EXPECT_EQ(seen->textInterface()->textBeforeOffset(8, QAccessible::LineBoundary, &start, &end), "one or ");
  EXPECT_EQ(seen->textInterface()->attributes(5, &start, &end),
            "font-family:Arial;font-size:12pt;font-weight:bold;background-color:rgb(255,16,32)");
  EXPECT_EQ(std::pair(start, end), std::pair(4, 10));

  info = {.role = AccessRole::kTree,
          .items = {{"Book", {0, 0, 9, 9}, true}, {"Chapter", {0, 9, 9, 18}, {}, Check::kOn}},
          .current = 1};
  Access_NotifyInfoChanged(window);
  EXPECT_EQ(seen->role(), QAccessible::Tree);
  ASSERT_EQ(seen->childCount(), 2);
  EXPECT_TRUE(seen->child(0)->state().expanded);
  EXPECT_EQ(seen->focusChild()->text(QAccessible::Name), "Chapter");
  EXPECT_TRUE(seen->focusChild()->state().checked && seen->focusChild()->state().focused);
  // Kept only to compare addresses. It must not be dereferenced after the notification, which is
  // expected to replace the object.
  const QAccessibleInterface* const checked = seen->focusChild();
  info.items[1].check = Check::kOff;
  Access_NotifyInfoChanged(window);
  EXPECT_NE(seen->focusChild(), checked);  // screen readers read out the line again

  info = {};
  Access_NotifyInfoChanged(window);
  EXPECT_EQ(seen->role(), QAccessible::Window);
  Wnd_Destroy(window);
}

// Compares what screen readers find in a document and in a single-line text field that contains the same
// text.
class AccessibleTextTest : public ExchangeTest {
 protected:
  using Unit = QAccessible::TextBoundaryType;
  using Span = std::pair<int, int>;

  // The describer reads `text_` at each call, so `Show` needs no new describer. The text field
  // belongs to the window's widget, its parent, which deletes it.
  AccessibleTextTest() : window_(Open("Probe")) {
    Access_SetDescriber(window_, [&] { return AccessInfo{.role = AccessRole::kDocument, .text = text_}; });
    line_ = new QLineEdit(Wnd_Widget(window_));
  }

  void Show(const std::string& text) {
    text_ = text;
    line_->setText(ToQt(text));
    Access_NotifyInfoChanged(window_);
  }

  // Returns the start and end of three units: the previous one, the one at this position, and the next one.
  // Also checks that the document and the text field return the same result.
  std::array<Span, 3> FindUnits(int at, Unit unit) const {
    // Equal answers fall together in the set, so a size of 1 means that both widgets agree.
    std::set<std::array<Span, 3>> answers;
    for (QWidget* widget : {Wnd_Widget(window_), static_cast<QWidget*>(line_)}) {
      const QAccessibleTextInterface* reader = QAccessible::queryAccessibleInterface(widget)->textInterface();
      std::array<Span, 3> spans;
      auto& [before, here, after] = spans;
      reader->textBeforeOffset(at, unit, &before.first, &before.second);
      const std::string text = FromQt(reader->textAtOffset(at, unit, &here.first, &here.second));
      // The offsets count characters while `substr` counts bytes, so this works only for texts
      // with one byte per character, such as the ASCII texts used here.
      EXPECT_EQ(text, text_.substr(here.first, here.second - here.first));
      reader->textAfterOffset(at, unit, &after.first, &after.second);
      answers.insert(spans);
    }
    EXPECT_EQ(answers.size(), 1u) << text_;
    return *answers.begin();
  }

  const ZWND window_;
  QLineEdit* line_;
  std::string text_;
};

// Compares the results with a simple model of words. A word starts at position 0 or at a letter or
// digit that follows something else, and extends to the start of the next word, including spaces
// and punctuation. In "ab (1", positions 0 to 3 give the span 0 to 4, and position 4 gives 4 to 5.
TEST_F(AccessibleTextTest, FindsAWordAtEveryPosition) {
  const auto isLetter = [&](int at) { return std::isalnum(static_cast<unsigned char>(text_[at])) != 0; };
  const auto begins = [&](int at) { return at == 0 || (isLetter(at) && !isLetter(at - 1)); };
  const auto wordAt = [&](int at) {
    const int size = static_cast<int>(text_.size());
    // The position after the last character counts as part of the last word. For an empty text,
    // both ends become 0, and `begins(0)` is true without reading a character.
    int start = std::clamp(at, 0, std::max(size - 1, 0)), end = std::min(start + 1, size);
    while (!begins(start)) --start;
    while (end < size && !begins(end)) ++end;
    return Span(start, end);
  };
  std::mt19937 random(testing::UnitTest::GetInstance()->random_seed());
  for (int round = 0; round < 300; ++round) {
    std::string text;
    // Makes texts of 0 to 8 characters. Such short texts from seven characters quickly cover the
    // combinations of letters, digits, spaces and punctuation at both ends.
    for (size_t size = random() % 9; size > 0; --size) text += "ab1 (\"-"[random() % 7];
    Show(text);
    for (int at = 0; at <= std::ssize(text); ++at) {
      const auto [before, here, after] = FindUnits(at, QAccessible::WordBoundary);
      ASSERT_EQ(here, wordAt(at)) << '"' << text << "\" at " << at;
      // A missing neighbor is reported as -1 for both ends. Otherwise, the previous word is the
      // one that contains the character just before this word.
      ASSERT_EQ(before, here.first == 0 ? Span(-1, -1) : wordAt(here.first - 1)) << text;
      ASSERT_EQ(after, here.second == std::ssize(text) ? Span(-1, -1) : wordAt(here.second)) << text;
    }
  }
}

TEST_F(AccessibleTextTest, TreatsTheSignOfANumberAsAWord) {
  QSpinBox numbers;
  // The text is set in the inner field, but the question goes to the spin box, which has an
  // accessible object of its own.
  numbers.findChild<QLineEdit*>()->setText("+5");
  int start = 0, end = 0;
  EXPECT_EQ(QAccessible::queryAccessibleInterface(&numbers)->textInterface()->textAtOffset(
                0, QAccessible::WordBoundary, &start, &end),
            "+");
}

// A sentence includes its closing quotation mark and the spaces after it, so the second one starts
// at the parenthesis at position 8. Several periods in a row don't make several sentences, and the
// position after the end belongs to the last sentence.
TEST_F(AccessibleTextTest, FindsASentenceAtEveryPosition) {
  const struct {
    const char* text;
    int at;
    Span sentence;
  } cases[] = {{"", 0, {0, 0}},
               {" \"One.\" (Two) is it. ", 0, {0, 8}},
               {" \"One.\" (Two) is it. ", 8, {8, 21}},
               {"...", 0, {0, 3}},
               {"\"", 1, {0, 1}}};
  for (const auto& [text, at, sentence] : cases) {
    Show(text);
    // Only the middle span has an expected value here, but `FindUnits` also checks that both
    // widgets agree on the neighbors.
    EXPECT_EQ(FindUnits(at, QAccessible::SentenceBoundary)[1], sentence) << text;
  }
}

TEST_F(ExchangeTest, KeepsTheObjectOfALineWhenItsPositionChanges) {
  AccessInfo info{.role = AccessRole::kList};
  const auto show = [&](std::initializer_list<uint64_t> lines) {
    info.items.clear();
    for (const uint64_t line : lines) info.items.push_back({.name = std::to_string(line), .id = line});
  };
  const ZWND window = Open("Probe");
  Access_SetDescriber(window, [&] { return info; });
  show({1, 2, 3});
  QAccessibleInterface* const list = QAccessible::queryAccessibleInterface(Wnd_Widget(window));
  QAccessibleInterface *const first = list->child(0), *const last = list->child(2);
  show({2, 3, 4});
  Access_NotifyInfoChanged(window);
  EXPECT_EQ(list->child(1), last);
  EXPECT_NE(list->child(2), last);
  EXPECT_EQ(last->text(QAccessible::Name), "3");
  // A screen reader may still hold the object of a removed line. It must go on answering with its
  // old name, and report that it is no longer in the list.
  EXPECT_EQ(first->text(QAccessible::Name), "1");
  EXPECT_EQ(list->indexOfChild(first), -1);
  Wnd_Destroy(window);
}

// Runs the showcase on a virtual X server. The showcase is a program that displays everything that the window
// layer can draw.
class DisplayTest : public platform::TestFolder {
 protected:
  // Stops the desktop even if a failed assertion has ended the test early.
  ~DisplayTest() override { Desktop("stop"); }

  // The arguments are appended without quoting, so that callers can add redirections, which the
  // shell of `GetOutput` then carries out. Callers have to quote anything that this shell must not
  // interpret.
  std::string Desktop(const std::string& verb, const std::string& arguments = {}) const {
    return GetOutput("XDG_RUNTIME_DIR=" + folder_ + " '" DESKTOP_SCRIPT "' " + verb + " test " + arguments);
  }
  // Waits for at least 30 seconds before it gives up. The text has to appear as one uninterrupted
  // block, so a test that passes several lines also checks that nothing was logged between them.
  bool WaitForOutput(const std::string& lines) const {
    for (int tries = 0; tries < 3000; ++tries, usleep(10'000))
      if (GetOutput("cat */log").find(lines) != std::string::npos) return true;
    ADD_FAILURE() << "not in:\n" << GetOutput("cat */log");
    return false;
  }
  // Counts visible windows with exactly these titles. Minimized windows and those on other
  // workspaces don't count, which lets the tests notice both.
  bool WaitForWindowCount(int windows) const {
    const std::string count = "sh -c \"xdotool search --onlyvisible --name '^(Showcase|Over)$' | wc -l\"";
    for (int tries = 0; tries < 300; ++tries, usleep(100'000))
      if (std::stoi(Desktop("run", count)) == windows) return true;
    return false;
  }
  // Converting the output to a number and back removes the line break, so that the result can be
  // inserted into a command. If no window is found, `stoi` throws an exception.
  std::string Window(const std::string& title = "Showcase") const {
    return std::to_string(std::stoi(Desktop("run", "xdotool search --onlyvisible --name ^" + title + "$")));
  }
  // Returns the time at which the user last used the window, according to the window manager.
  unsigned long GetLastUseTime(const std::string& title) const {
    return std::stoul(Desktop(
        "run", "sh -c 'obxprop --id " + Window(title) + " | sed -n \"s/^_NET_WM_USER_TIME(.*= //p\"'"));
  }
  // Sends a key press to a window, even if the window isn't visible.
  void Press(const std::string& window, const std::string& key) const {
    Desktop("run", "xdotool key --window " + window + " " + key);
  }

  const std::string showcase_ = "'" + platform::GetBuildPath("tests/showcase") + "'";
};

TEST_F(DisplayTest, HandlesRealKeysTheClipboardAndTermination) {
  Desktop("start", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  // The second number in the log shows the modifiers: 4 for Shift and 16 for Alt. The percent sign
  // is thus logged as the key 5 with Shift, and Alt+Left produces no character.
  Desktop("run", "xdotool key period percent shift+Tab alt+Left KP_Multiply ctrl+c");
  ASSERT_TRUE(WaitForOutput(
      "key 190 0\nchar .\nkey 53 4\nchar %\nkey 9 4\nchar \t\nkey 37 16\nkey 106 0\nchar *\ncopied\n"));
  // Copying must only offer the data. It is rendered when xclip asks for it below.
  EXPECT_THAT(GetOutput("cat */log"), testing::Not(HasSubstr("rendered")));

  const std::string xclip = "xclip -selection clipboard ";
  EXPECT_EQ(Desktop("run", xclip + "-o"), "Grüße\nЖ");
  EXPECT_EQ(Desktop("run", xclip + "-o -t application/x-showcase-format"), std::string("a\0b", 3));
  EXPECT_EQ(Desktop("run", xclip + "-o -t text/html 2>/dev/null"), "");
  Desktop("run", xclip + "-o -t image/png >picture.png");

  std::ofstream("text") << "Früh";
  // At 4 bytes per pixel, this picture needs about 137 MB, more than the 128 MB that Qt accepts by
  // default, so pasting it depends on the raised limit.
  GetOutput("convert -size 6000x6000 xc:red PNG24:photo.png");
  // The text comes between two pictures, so each paste must notice that the clipboard has changed
  // and not use the types of the previous offer.
  for (const auto& [offer, pasted] :
       {std::pair("-t image/png photo.png", "pasted no text 6000\n"), std::pair("text", "pasted Früh 0\n"),
        std::pair("-t image/png picture.png", "pasted no text 3\n")}) {
    // The output has to be redirected because xclip stays alive to provide the data. It would
    // otherwise keep the pipe open, and `GetOutput` would not return.
    Desktop("run", xclip + offer + " >/dev/null 2>&1");
    // xclip runs in the background, and may not provide the data immediately, so try several times.
    for (int tries = 0; tries < 100 && GetOutput("cat */log").find(pasted) == std::string::npos; ++tries)
      Desktop("run", "xdotool key ctrl+v sleep 0.05");
    EXPECT_THAT(GetOutput("cat */log"), HasSubstr(pasted));
  }
  EXPECT_THAT(Desktop("stop"), testing::EndsWith("closing\n"));
}

TEST_F(DisplayTest, WaitsOnlyOnceForAClipboardOwnerThatDoesNotRespond) {
  Desktop("start", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  std::ofstream("text") << "late";
  // `-quiet` keeps xclip in the foreground of its own process. Otherwise it would continue in a
  // child, and the printed process ID would not be that of the clipboard's owner.
  const pid_t owner =
      std::stoi(Desktop("run", "sh -c 'xclip -quiet -selection clipboard text >/dev/null 2>&1 & echo $!'"));
  for (int tries = 0; tries < 100 && Desktop("run", "xclip -selection clipboard -o 2>&1") != "late"; ++tries)
    usleep(50'000);
  // The stopped process still owns the clipboard but can't answer. This has to wait until the text
  // was readable once, or the process might be stopped before it became the owner.
  kill(owner, SIGSTOP);

  const auto paste = [&](int times) {
    const uint64_t start = platform::GetMonotonicMilliseconds();
    std::string said;
    for (int i = 0; i < times; ++i) said += "pasted no text 0\n", Desktop("run", "xdotool key ctrl+v");
    EXPECT_TRUE(WaitForOutput(said));
    return platform::GetMonotonicMilliseconds() - start;
  };
  const uint64_t first = paste(1);
  // The first paste has to wait for the owner until the time limit. Its empty result is then kept
  // until the clipboard changes, so two more pastes must take less time than that one.
  EXPECT_LT(paste(2), first);
  // A stopped process would not act on an ordinary termination signal before it is continued, but
  // this one ends it immediately.
  kill(owner, SIGKILL);
}

TEST_F(DisplayTest, BringsActivatedWindowsToTheCurrentWorkspace) {
  Desktop("start", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  Desktop("run", "xdotool key F2");
  ASSERT_TRUE(WaitForOutput("key 113 0\n"));
  EXPECT_THAT(GetOutput("cat */log"), testing::Not(HasSubstr("hidden")))
      << "a new window must not be hidden and shown again";
  ASSERT_TRUE(WaitForWindowCount(2));

  const std::string window = Window();
  Desktop("run", "xdotool set_desktop 1");
  ASSERT_TRUE(WaitForWindowCount(0));
  // The key is sent directly to the window, because a window on another workspace doesn't have the
  // keyboard focus.
  Press(window, "F3");
  EXPECT_TRUE(WaitForWindowCount(2));

  // For half a second after a window is activated, the program may show it again, even if the user has
  // minimized it in the meantime.
  constexpr unsigned kSettleTime = 1;  // seconds
  for (int times = 0; times < 5; ++times) {
    sleep(kSettleTime);
    Desktop("run", "xdotool windowminimize " + window);
    ASSERT_TRUE(WaitForWindowCount(0));
    Press(window, "F3");
    ASSERT_TRUE(WaitForWindowCount(2)) << times;
  }

  sleep(kSettleTime);
  Desktop("run", "xdotool set_desktop 2");
  ASSERT_TRUE(WaitForWindowCount(0));
  Press(window, "F4");
  ASSERT_TRUE(WaitForOutput("activated\n"));
  // Hiding windows was part of the earlier steps, so only the log since the F4 key, number 115, is
  // examined.
  const std::string log = GetOutput("cat */log");
  EXPECT_THAT(log.substr(log.find("key 115")), testing::Not(HasSubstr("hidden")))
      << "the window must not appear without its message box";
  EXPECT_THAT(Desktop("stop"), testing::ContainsRegex("hidden\nhidden\n(active\n)*closing\n$"))
      << "the question must appear on the current workspace";
}

TEST_F(DisplayTest, RestoresAWindowThatTheWindowManagerHasLost) {
  // The desktop is started without the program, so that the window manager can be replaced before
  // the window opens.
  Desktop("start");
  Desktop("run", "sh -c 'icewm --replace >/dev/null 2>&1 &'");
  Desktop("open", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  const std::string window = Window();
  for (int times = 0; times < 20; ++times) {
    Desktop("run", "xdotool windowminimize " + window);
    ASSERT_TRUE(WaitForWindowCount(0));
    Press(window, "F3");
    ASSERT_TRUE(WaitForWindowCount(1)) << times;
  }
}

TEST_F(DisplayTest, LeavesAWindowWhereARuleOfTheUserKeepsIt) {
  Desktop("start");
  const std::string rule = "<application name=\"showcase\"><desktop>2</desktop></application>";
  // In the sed expression, `&` repeats the matched tag, so the rule is inserted right after it and
  // the rest of the standard configuration is kept.
  GetOutput("cd */config && mkdir openbox && sed 's|<applications>|&" + rule +
            "|' /etc/xdg/openbox/rc.xml >openbox/rc.xml");
  Desktop("run", "openbox --reconfigure");
  // Openbox counts workspaces from 1 and xdotool from 0, so this is the workspace that the rule
  // names. The pause gives Openbox time to read its configuration.
  Desktop("run", "xdotool sleep 0.5 set_desktop 1");
  Desktop("open", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  const std::string window = Window();
  Desktop("run", "xdotool set_desktop 0");
  ASSERT_TRUE(WaitForWindowCount(0));
  Press(window, "F3");  // makes the program show the window again, twice a second
  ASSERT_TRUE(WaitForOutput("hidden\n"));
  sleep(8);
  // Two attempts a second would give about 16 entries in 8 seconds. Fewer than 12 means that the
  // program stops trying instead of fighting the rule forever.
  EXPECT_LT(std::stoi(GetOutput("grep -c hidden */log")), 12);
}

TEST_F(DisplayTest, UsesTheCurrentTimeForActivatedAndNewWindows) {
  Desktop("start", showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  Desktop("run", "xdotool key F9");
  ASSERT_TRUE(WaitForOutput("key 120 0\n"));
  const unsigned long lastKey = GetLastUseTime("Showcase");
  Desktop("run", "xdotool key F5");
  ASSERT_TRUE(WaitForOutput("asked\n"));
  // These times are in milliseconds. The window must have reported a time at least 1.4 seconds
  // after the F9 key, not just kept the time of that key.
  EXPECT_GE(GetLastUseTime("Showcase"), lastKey + 1400);

  Desktop("run", "xdotool key F7");
  ASSERT_TRUE(WaitForOutput("opened\n"));
  EXPECT_GE(GetLastUseTime("Late"), GetLastUseTime("Showcase") + 1400);
}

// On other desktops, the program has to report the current time when it opens a main window. Otherwise, a
// window that opens late might not appear in front. In KDE, this isn't necessary, and would take the keyboard
// focus away from the program in which the user is typing.
TEST_F(DisplayTest, DoesNotUpdateTheTimeOfANewWindowInKde) {
  Desktop("start", "env XDG_CURRENT_DESKTOP=KDE " + showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  Desktop("run", "xdotool key F7");
  ASSERT_TRUE(WaitForOutput("opened\n"));
  // The opposite of the previous test: the new window must not claim a time that is much later
  // than the last use of the main window.
  EXPECT_LT(GetLastUseTime("Late"), GetLastUseTime("Showcase") + 1400);
}

// On Xfce, Qt's theme would let the Enter key activate check boxes and other controls, not only buttons.
TEST_F(DisplayTest, PressesTheDefaultButtonWithEnterInXfce) {
  Desktop("start", "env XDG_CURRENT_DESKTOP=XFCE " + showcase_);
  ASSERT_TRUE(WaitForOutput("active\n"));
  constexpr int kFieldInAFrame = 0, kClosedList = 5, kCheckBox = 9, kRadioButton = 10;
  // Each pair holds how often Tab is pressed to reach a control, and the number that the log gives
  // for the control with the focus. Enter must give the answer 1 from each of them.
  for (const auto& [tabs, control] :
       {std::pair(kFieldInAFrame, 100), {kClosedList, 104}, {kCheckBox, 197}, {kRadioButton, 218}}) {
    // Both `--sync` options wait, first for the window to appear and then for it to get the focus.
    // Without them, the following keys could reach the main window.
    Desktop("run", "xdotool key F6 search --sync --onlyvisible --name '^Every Control$' windowfocus --sync");
    std::string keys;
    for (int i = 0; i < tabs; ++i) keys += "Tab ";
    Desktop("run", "xdotool key " + keys + "Return");
    ASSERT_TRUE(WaitForOutput("answered 1 at " + std::to_string(control) + "\n"));
  }
}

TEST_F(DisplayTest, ReportsThatThereIsNoDisplayAndExits) {
  // Covers both a missing `DISPLAY` variable and one that names a server that doesn't run. The
  // other variables are removed so that Qt can't choose a different platform, and so that the
  // message appears in English.
  for (const std::string display : {"-u DISPLAY QT_QPA_PLATFORMTHEME=gtk3", "DISPLAY=:60000"})
    EXPECT_EQ(GetOutput("env -u QT_QPA_PLATFORM -u WAYLAND_DISPLAY -u LANGUAGE " + display +
                        " LC_ALL=C.UTF-8 " + showcase_ + " 2>&1; echo $?"),
              "Showcase needs a graphical display, and none can be reached.\n1\n");
}

}  // namespace
}  // namespace desk::test
