// Shows a large table and types text into it. Compares this with reading the same text through the API, and
// with a table that has a tenth of the rows. All times of the window include painting.
//
//   table_benchmark [ROWS]
#include <malloc.h>

#include <QApplication>
#include <filesystem>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "painted_time.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "sample_texts.h"

namespace {

using namespace desk;

// The number of measured key presses at each end of the table.
constexpr int kKeys = 20;
// The default of 200,000 rows gives 20 of these records for the tenth and 200 for the whole table.
constexpr uint32_t kRowsOfImport = 1000;
constexpr char kInfobase[] = "table_benchmark.tav";

// Times in milliseconds; `memory` is the memory that the window has allocated, in megabytes
struct Costs {
  double read = 1e9, firstScreen = 1e9, key = 1e9, end = 1e9, keyAtEnd = 1e9, memory = 0;
};

// Each row has its number, a word, a fixed text and an amount. The words repeat after 5,000 rows,
// so row 5000 has the same word as row 0. "{r}" stands between rows, and the last row is followed
// by "{/table}" instead.
std::string MakeTable(uint32_t rows) {
  std::string markup = "{table}";
  for (uint32_t row = 0; row < rows; ++row)
    markup += std::to_string(row) + "{c}" + MakeWord(row % 5000 + 1) + "{c}some more words{c}12.50" +
              (row + 1 < rows ? "{r}" : "{/table}");
  return markup;
}

Costs MeasureRecords(const std::vector<std::string>& records) {
  // Every call uses the same file name, so the infobase of the previous call must go first.
  std::filesystem::remove(kInfobase);
  document::SampleInfobase sample(kInfobase);
  sample.SetRecords(records);
  const ZWND window = Wnd_Create({.className = kDocumentClass,
                                  .style = WS_VISIBLE | WS_VSCROLL,
                                  .rect = ZRECT::FromPositionAndSize({}, {900, 700})});
  Document_SetZoom(window, 100);
  Document_SetUndoLevels(window, 100);
  // Handles the events that creating the window has left, so that they don't count as part of the
  // first measurement.
  QApplication::processEvents();

  Costs costs;
  const auto type = [&] { Wnd_Send(window, WM_CHAR, 'x'); };
  // Taken after the window exists, so the memory of the empty window is not included.
  const size_t before = mallinfo2().uordblks;
  // The callback ignores what it receives, so this is the cost of reading alone.
  MeasureWithPainting(costs.read, 1, [&] {
    document::RequireSuccess(Tav_ReadPageRecordsA(
        sample.otherPage, 0, static_cast<uint32_t>(records.size()),
        [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; }, nullptr));
  });
  MeasureWithPainting(costs.firstScreen, 1, [&] { Document_SetBinderPage(window, sample.page); });
  // The first key is typed outside the measurement, so its cost stays out of the average keys. The
  // same is done after the jump to the end.
  type();
  MeasureWithPainting(costs.key, kKeys, type);
  MeasureWithPainting(costs.end, 1, [&] { Document_EndOfView(window, 0); });
  type();
  MeasureWithPainting(costs.keyAtEnd, kKeys, type);
  costs.memory = static_cast<double>(mallinfo2().uordblks - before) / (1 << 20);
  // The window shows a page of `sample`, so it is destroyed while `sample` still exists.
  Wnd_Destroy(window);
  return costs;
}

void Compare(const char* title, const Costs& tenth, const Costs& whole) {
  printf("%s\n", title);
  // The pointers to members select the same cost from both objects. Only the first entry has to
  // name std::pair, because the type of the list is deduced from it.
  for (const auto& [what, cost] : {std::pair("reading the text", &Costs::read),
                                   {"first screen", &Costs::firstScreen},
                                   {"a key in the first row", &Costs::key},
                                   {"Ctrl+End", &Costs::end},
                                   {"a key in the last row", &Costs::keyAtEnd},
                                   {"memory in MB", &Costs::memory}})
    printf("  %-24s %10.2f %10.2f %6.1f times\n", what, tenth.*cost, whole.*cost, whole.*cost / tenth.*cost);
}

}  // namespace

int main(int argc, char** argv) {
  const uint32_t rows = argc > 1 ? static_cast<uint32_t>(std::stoul(argv[1])) : 200'000;
  Desk_InitializeToolkit();
  if (ZrCtrl_Initialize(0) != 0) Fail(ZrCtrl_GetErrorA());
  printf("%26s %10u %10u rows\n", "", rows / 10, rows);
  // Both arguments use the same file. This works because one call finishes before the other
  // begins, but C++ leaves open which of them runs first.
  Compare("one record", MeasureRecords({MakeTable(rows / 10)}), MeasureRecords({MakeTable(rows)}));
  const std::string part = MakeTable(kRowsOfImport);
  Compare("records of 1,000 rows, as imported", MeasureRecords(std::vector(rows / 10 / kRowsOfImport, part)),
          MeasureRecords(std::vector(rows / kRowsOfImport, part)));
  ZrCtrl_Terminate();
  std::filesystem::remove(kInfobase);
}
