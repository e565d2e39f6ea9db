/*
 * Turns the results of an infobase check into lines of text and passes them one at a time to a
 * callback. `SendReport` builds a `Report`, whose constructor sorts the owner bytes into
 * `PageCounts` once; the sections then combine these page counts with the item and byte totals in
 * `ConfirmInfo`. Unknown pages are reported first, then the details if they are wanted, then the
 * summary. `Report` holds the data and the callback by reference, so both must outlive it.
 */
#include "engine/model/consistency_report.h"

#include <cinttypes>
#include <cstdarg>
#include <cstdio>

#include "engine/storage/infobase_file/open_mode.h"
#include "engine/storage/infobase_file/page_file.h"

namespace engine {

namespace {

// Index of the text terms in `ConfirmInfo::items` and `PageCounts::byItem`. It has to match the
// position of "Text Term" in `GetBtreeTypeString`.
constexpr uint32_t kTextTerms = 8;

// `kind` must be below 16, as the four highest bits of an owner byte are. The list has 15 entries,
// so the last element is null and gets the fallback text like the explicit nulls.
const char* GetBtreeTypeString(size_t kind) {
  constexpr const char* kNames[16] = {"Record",      "Resource",  "Field",     "Level",     "Heading",
                                      "Double Term", "Long Term", "User Term", "Text Term", nullptr,
                                      "Container",   nullptr,     nullptr,     nullptr,     "Registry"};
  return kNames[kind] ? kNames[kind] : "Unknown Btree Type";
}

// Partitions 13 to 15 have no entry and get the fallback text. Partition 11 has a name, which
// happens to be "UNKNOWN".
const char* GetVRTLTypeString(size_t partition) {
  constexpr const char* kNames[16] = {"Record Text",   "Resource",    "Tumbler Set", "Old Text",
                                      "Frequency Set", "Offset Data", "Delete Set",  "Registry",
                                      "Fast Resource", "Style",       "Compression", "UNKNOWN",
                                      "Count"};
  return kNames[partition] ? kNames[partition] : "Unknown VRTL Type";
}

// The number of pages for each purpose.
struct PageCounts {
  uint64_t trees = 0, nodes = 0, leaves = 0, records = 0, free = 0, unknown = 0;
  std::array<uint64_t, 16> byItem{}, byPartition{};

  // Pages before `kFirstDataPage` are in no category. Example: the owner byte 0x89 has 1 in its
  // two lowest bits, so it is a tree page; the bit `kLeaf` is set, so it counts as a leaf; and
  // 0x89 >> 4 = 8 adds it to the text terms.
  explicit PageCounts(const std::vector<uint8_t>& owners) {
    for (size_t page = storage::kFirstDataPage; page < owners.size(); ++page) {
      const uint8_t owner = owners[page];
      switch (owner & kOwnerMask) {
        case kTreePage:
          ++trees;
          ++(owner & kLeaf ? leaves : nodes);
          ++byItem[owner >> 4];
          break;
        case kRecordsPage:
          ++records;
          ++byPartition[owner >> 4];
          break;
        case kUnusedPage:
          ++free;
          break;
        default:
          // The mask lets only 0 to 3 through, so what arrives here is 0, a page without an owner.
          ++unknown;
      }
    }
  }
};

class Report {
 public:
  Report(const ConfirmInfo& info, const std::function<void(const std::string&)>& send)
      : info_(info), send_(send), pages_(info.owners) {}

  // Sends one line per page, not a total. A shadow gets none of these lines, but its details still
  // show the number.
  void ReportUnknownPages() {
    for (uint64_t i = 0; i < pages_.unknown && !info_.isShadow; ++i) send_("Unknown page");
  }
  void ReportDetails();
  void ReportSummary();

 private:
  // The format is argument 2 because `this` counts as the first. Text after 255 characters is cut
  // off.
  [[gnu::format(printf, 2, 3)]] void Line(const char* format, ...) {
    char line[256];
    va_list values;
    va_start(values, format);
    vsnprintf(line, sizeof line, format, values);
    va_end(values);
    send_(line);
  }
  void Dashes() { send_(std::string(52, '-')); }
  void Row(const char* name, const StorageUsage& usage, uint64_t pages);
  static double Divide(double value, double by) { return by == 0 ? 0 : value / by; }
  static uint64_t Bytes(uint64_t pages) { return pages * storage::kPageSize; }

  const ConfirmInfo& info_;
  const std::function<void(const std::string&)>& send_;
  const PageCounts pages_;
};

void Report::ReportDetails() {
  send_("Page Information");
  send_(std::string(52, '='));
  // This total includes the pages before `kFirstDataPage`, which the counts below leave out.
  Line("Total Number of pages: %zu", info_.owners.size());
  send_("");
  Line("Btree pages: %" PRIu64, pages_.trees);
  Dashes();
  Line("Node pages: %" PRIu64, pages_.nodes);
  Line("Leaf pages: %" PRIu64, pages_.leaves);
  send_("");
  for (size_t i = 0; i < 16; ++i)
    if (pages_.byItem[i]) Line("Btree %-14s: %" PRIu64, GetBtreeTypeString(i), pages_.byItem[i]);
  send_("");
  Line("VRTL pages: %" PRIu64, pages_.records);
  Dashes();
  for (size_t i = 0; i < 16; ++i)
    if (pages_.byPartition[i]) Line("VRTL %-15s: %" PRIu64, GetVRTLTypeString(i), pages_.byPartition[i]);
  send_("");
  Line("Free pages: %" PRIu64, pages_.free);
  Dashes();
  Line("Unknown pages: %" PRIu64, pages_.unknown);
  Dashes();
  send_("");

  send_("Item Info     | Number | Pages |Avg.Size| Overhead |   Free   |Avg.Cost");
  send_("==============|========|=======|========|==========|==========|========");
  for (size_t i = 0; i < 16; ++i) Row(GetBtreeTypeString(i), info_.items[i], pages_.byItem[i]);
  send_("--------------|--------|-------|--------|----------|----------|--------");
  for (size_t i = 0; i < 16; ++i) Row(GetVRTLTypeString(i), info_.records[i], pages_.byPartition[i]);
  send_("");
  if (!info_.hasTextBytes) return;
  Dashes();
  // Compares only the stored bytes of partition 0. The summary has a similar line that uses whole
  // pages, so its ratio can differ.
  Line("Text Compression (w/o overhead): %" PRIu64 " / %" PRIu64 " = %4.2f", info_.records[0].bytes,
       info_.textBytes,
       Divide(static_cast<double>(info_.records[0].bytes), static_cast<double>(info_.textBytes)));
  send_("");
}

// Items without entries get no row, which also keeps the averages from dividing by zero. Overhead
// is what remains of the pages after the stored and the free bytes; it is set to 0 if these exceed
// the pages, because the unsigned difference would wrap around. The average cost spreads whole
// pages over the entries, the average size only their bytes.
void Report::Row(const char* name, const StorageUsage& usage, uint64_t pages) {
  if (usage.count == 0) return;
  const uint64_t used = usage.bytes + usage.free;
  const auto count = static_cast<double>(usage.count);
  Line("%-14s|%8" PRIu64 "|%7" PRIu64 "|%8.2f|%10" PRIu64 "|%10" PRIu64 "|%8.2f", name, usage.count, pages,
       static_cast<double>(usage.bytes) / count, Bytes(pages) > used ? Bytes(pages) - used : 0, usage.free,
       static_cast<double>(Bytes(pages)) / count);
}

void Report::ReportSummary() {
  const auto all = static_cast<double>(info_.owners.size());
  const auto share = [this](const char* name, uint64_t bytes, double percent) {
    Line("%-18s %8" PRIu64 " %4.2f%%", name, bytes, percent);
  };
  const uint64_t text = Bytes(pages_.byPartition[0]);
  if (info_.hasTextBytes) {
    Line("Text Compression: %" PRIu64 " / %" PRIu64 " = %4.2f", text, info_.textBytes,
         Divide(static_cast<double>(text), static_cast<double>(info_.textBytes)));
  }
  Line("Infobase size:     %8" PRIu64, Bytes(info_.owners.size()));
  // The ranking data is the sum of two partitions, 4 and 11.
  const uint64_t ranking = pages_.byPartition[4] + pages_.byPartition[11];
  share("Relevance Ranking:", Bytes(ranking), 100 * static_cast<double>(ranking) / all);
  share("Fast Phrase:", Bytes(pages_.byPartition[5]), 100 * static_cast<double>(pages_.byPartition[5]) / all);

  // The pages of the index contain not only entries, but also other bytes, such as free space. The heading
  // index gets its proportional share of these bytes (`rest`).
  const auto words = static_cast<double>(info_.items[kTextTerms].bytes);
  const auto headings = static_cast<double>(info_.headingBytes);
  const double rest = static_cast<double>(Bytes(pages_.byItem[kTextTerms])) - words;
  // Example: with 1000 bytes of words, 250 of them for headings, in pages of 1400 bytes, `rest` is
  // 400 and the result is 250 + 0.25 * 400 = 350. Without any words, `Divide` returns 0 and only
  // `headingBytes` remains.
  const uint64_t index = info_.headingBytes + static_cast<uint64_t>(Divide(headings, words) * rest);
  share("Heading Index:", index, 100 * static_cast<double>(index) / (all * storage::kPageSize));
  send_("");
}

}  // namespace

void SendReport(const ConfirmInfo& info, const std::function<void(const std::string& line)>& sendLine) {
  Report report(info, sendLine);
  report.ReportUnknownPages();
  if (info.isDetailed) report.ReportDetails();
  report.ReportSummary();
}

}  // namespace engine
