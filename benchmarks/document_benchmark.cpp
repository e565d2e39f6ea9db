// Shows the King James Bible in the document window and in Qt's text browser, with the same font and size.
// Prints the times of the window relative to the browser. All times include painting the window.
//
//   document_benchmark           shows the Bible with one record for each verse, and as a single record
//   document_benchmark RECORDS   shows this many records, only in the document window.
//                                Time and memory must not depend on the number
#include <malloc.h>

#include <QApplication>
#include <QPdfWriter>
#include <QScrollBar>
#include <QTextBrowser>
#include <filesystem>

#include "controls/document.h"
#include "controls/document/testing/sample_infobase.h"
#include "painted_time.h"
#include "platform/desk/desktop.h"
#include "platform/desk/printing.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "sample_texts.h"

namespace {

using namespace desk;

constexpr ZSIZE kSize{900, 700};
constexpr int kRounds = 5, kSteps = 100;
constexpr char kInfobase[] = "document_benchmark.tav", kPdf[] = "document_benchmark.pdf";

// In milliseconds
struct Times {
  double firstScreen = 1e9, page = 1e9, lines = 1e9, end = 1e9, selectAll = 1e9, print = 1e9;
};

void MeasureBrowser(const QString& text, Times& times) {
  QTextBrowser browser;
  browser.setFont(QFont("Times New Roman", 12));
  browser.document()->setDocumentMargin(24);
  browser.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  browser.resize(ToQt(kSize));
  browser.show();
  QApplication::processEvents();
  QScrollBar& bar = *browser.verticalScrollBar();
  MeasureWithPainting(times.firstScreen, 1, [&] { browser.setPlainText(text); });
  MeasureWithPainting(times.end, 1, [&] { browser.moveCursor(QTextCursor::End); });
  browser.document()->size();  // finishes the layout, so that it isn't included in the following times
  browser.moveCursor(QTextCursor::Start);
  MeasureWithPainting(times.page, kSteps, [&] { bar.setValue(bar.value() + kSize.height * 9 / 10); });
  MeasureWithPainting(times.lines, kSteps, [&] { bar.setValue(bar.value() + 72); });
}

// Measures the document window. Returns by how many bytes the memory usage has grown.
size_t MeasureWindow(tagTAVPAGE* page, Times& times) {
  const ZWND window = Wnd_Create({.className = kDocumentClass,
                                  .style = WS_VISIBLE | WS_VSCROLL,
                                  .rect = ZRECT::FromPositionAndSize({}, kSize)});
  Document_SetZoom(window, 100);
  QApplication::processEvents();
  const size_t before = mallinfo2().uordblks;
  MeasureWithPainting(times.firstScreen, 1, [&] { Document_SetBinderPage(window, page); });
  MeasureWithPainting(times.end, 1, [&] { Document_EndOfView(window, 0); });
  Document_StartOfView(window, 0);
  MeasureWithPainting(times.page, kSteps, [&] { Document_PageDown(window, 0); });
  MeasureWithPainting(times.lines, kSteps,
                      [&] { Wnd_Send(window, WM_MOUSEWHEEL, CombineWords(0, -kWheelNotch)); });
  Document_StartOfView(window, 0);
  MeasureWithPainting(times.selectAll, 1, [&] {
    Document_EndOfView(window, 1);
    Document_GetHeading(window);
  });
  const size_t after = mallinfo2().uordblks;
  Wnd_Destroy(window);
  return after - std::min(before, after);
}

void MeasurePrinting(tagTAVPAGE* page, Times& times) {
  const ZWND window = Wnd_Create({.className = kDocumentClass, .style = 0});
  Document_SetBinderPage(window, page);
  MeasureWithPainting(times.print, 1, [&] {
    const ZDC printer = Print_BeginDocument({.file = kPdf, .paper = "A4"}, "Benchmark");
    if (!printer ||
        Document_Print(window, printer, 1, 0, 0, DOCUMENT_END, DOCUMENT_END, nullptr, nullptr) != 0 ||
        !Print_FinishDocument(printer))
      Fail("The book was not printed.");
  });
  Wnd_Destroy(window);
}

void MeasurePrinting(const QString& text, Times& times) {
  QTextDocument document(text);
  document.setDefaultFont(QFont("Times New Roman", 12));
  QPdfWriter printer(kPdf);
  MeasureWithPainting(times.print, 1, [&] { document.print(&printer); });
}

// Each round shows the records through a new binder page. Records are cached for each page, so none of them
// are in the cache yet.
Times MeasureRecords(const std::vector<std::string>& records, size_t* bytes = nullptr) {
  std::filesystem::remove(kInfobase);
  document::SampleInfobase sample(kInfobase);
  sample.SetRecords(records);
  Times times;
  for (int round = 0; round < kRounds; ++round) {
    tagTAVPAGE* page = nullptr;
    document::RequireSuccess(Tav_AddPageA(
        sample.binder, "[include:[partition][universe][fulltext][highlight][tag][isreconciled]]", &page));
    const size_t taken = MeasureWindow(page, times);
    if (bytes) *bytes = taken;
    Tav_RemovePage(page);
  }
  if (!bytes) MeasurePrinting(sample.page, times);
  return times;
}

void CompareOnTheBook() {
  WriteBibleTexts();
  std::vector<std::string> verses;
  std::string whole, plain;
  ForEachText([&](const std::string& verse) {
    if (verse.empty()) return;
    verses.push_back(verse);
    whole += verse + "{p}";
    plain += verse + '\n';
  });
  Times browser;
  for (int round = 0; round < kRounds; ++round) MeasureBrowser(ToQt(plain), browser);
  MeasurePrinting(ToQt(plain), browser);
  const Times many = MeasureRecords(verses), one = MeasureRecords({whole});
  printf("%-14s %10s %21s %21s\n", "", "browser", "a record a verse", "one record");
  for (const auto& [what, time] : {std::pair("first screen", &Times::firstScreen),
                                   {"page down", &Times::page},
                                   {"three lines", &Times::lines},
                                   {"Ctrl+End", &Times::end},
                                   {"print to PDF", &Times::print}}) {
    printf("%-14s %7.2f ms %10.2f ms %7.3f %10.2f ms %7.3f\n", what, browser.*time, many.*time,
           many.*time / browser.*time, one.*time, one.*time / browser.*time);
  }
}

void MeasureAlone(size_t count) {
  std::vector<std::string> records;
  for (size_t i = 0; i < count; ++i)
    records.push_back("The record " + MakeWord(i % 5000 + 1) +
                      " is one of very many, and as short as a verse.");
  size_t bytes = 0;
  const Times times = MeasureRecords(records, &bytes);
  printf(
      "first screen %.2f ms, page down %.2f ms, three lines %.2f ms, Ctrl+End %.2f ms, with Shift %.2f ms, "
      "%zu KB\n",
      times.firstScreen, times.page, times.lines, times.end, times.selectAll, bytes / 1024);
}

}  // namespace

int main(int argc, char** argv) {
  Desk_InitializeToolkit();
  if (ZrCtrl_Initialize(0) != 0) Fail(ZrCtrl_GetErrorA());
  if (argc > 1)
    MeasureAlone(std::stoul(argv[1]));
  else
    CompareOnTheBook();
  ZrCtrl_Terminate();
  std::filesystem::remove(kInfobase);
  std::filesystem::remove(kPdf);
}
