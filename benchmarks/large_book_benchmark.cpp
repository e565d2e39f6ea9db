// Changes a complete book at once in the document window. Prints the times relative to writing the same
// records through the API and saving them. Saving is included because it updates the index for new records,
// whereas deleting records updates the index immediately. Each line compares two books, one with ten times as
// many records as the other. The larger one should take ten times as long.
//
//   large_book_benchmark [number of records in the larger book]
#include <QApplication>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "platform/desk/desktop.h"
#include "platform/desk/window.h"
#include "sample_texts.h"

namespace {

using namespace desk;
using document::RequireSuccess;
using document::SampleInfobase;
using Texts = std::vector<std::string>;

constexpr char kInfobase[] = "large_book_benchmark.tav";
constexpr uint32_t kRecords = 30000, kRecordsOfChapter = 25;
constexpr double kMaxRatioToWriting = 1.5, kMaxGrowth = 12;

void Done(int32_t code) {
  if (code != 0) Fail(ZrCtrl_GetErrorA());
}

struct Row {
  std::string name;
  double time;
  double writing;  // time for writing the same number of records through the API
};
using Rows = std::vector<Row>;

// Returns the processor time in milliseconds, including painting. Processor time doesn't depend on other
// programs.
double Time(const std::function<void()>& work) {
  const std::clock_t start = std::clock();
  work();
  QApplication::sendPostedEvents(nullptr, QEvent::UpdateRequest);
  return 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// Returns the memory of this process in megabytes. `kind` is "VmRSS:" for the current amount or "VmHWM:" for
// the maximum.
double Megabytes(std::string_view kind) {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);)
    if (line.starts_with(kind)) return std::stod(line.substr(kind.size())) / 1024;
  return 0;
}

// An existing infobase, opened in a window that shows all records
class Book {
 public:
  explicit Book(const Texts& texts) : texts_(texts) {
    std::filesystem::remove(kInfobase);
    document::Names names;
    {
      SampleInfobase made(kInfobase);
      made.AddLevel("Chapter", "bold=1");
      made.SetRecords(texts);
      names = made.names;
    }
    sample_.emplace(kInfobase, SampleInfobase::Existing());
    sample_->names = names;
    tagTAVPAGE* contents = nullptr;
    RequireSuccess(Tav_AddPageA(sample_->binder, "[include:[toc,1][branchinfo][heading]]", &contents));
    window_ =
        Wnd_Create({.className = kDocumentClass, .style = WS_VISIBLE | WS_VSCROLL, .rect = {0, 0, 900, 700}});
    Document_SetUndoLevels(window_, 100);
    Done(Document_SetBinderPage(window_, sample_->page));
    QApplication::processEvents();
  }
  ~Book() { Wnd_Destroy(window_); }

  // Writes all texts a second time after the first record, like an import.
  void Write() {
    tagTAVID after = sample_->GetRecordId(0);
    for (const std::string& text : texts_) {
      tagTAVRECORD* record = nullptr;
      RequireSuccess(Tav_CreatePageRecord(sample_->page, &after, nullptr, &record, nullptr));
      sample_->Write(record, text);
      RequireSuccess(Tav_CloseRecord(record, &after));
    }
  }
  void Save() { RequireSuccess(Tav_CommitA(sample_->infobase, nullptr, nullptr)); }

  // Runs the query and shows the hits in the text and in a list.
  void ShowHits(const char* query) {
    tagTAVPAGE* hits = nullptr;
    RequireSuccess(Tav_AddPageA(sample_->binder, "[include:[hitrecords]]", &hits));
    sample_->RunQuery(query);
    QApplication::processEvents();
  }
  double Ask(const char* query) {
    return Time([&] { sample_->RunQuery(query); });
  }
  // Changes and saves one record like the reader, which then also updates the search results.
  double RewriteAndSave() {
    return Time([&] {
      sample_->ReplaceRecord(1, texts_[1] + " of the");
      Save();
      RequireSuccess(Tav_RefreshInfobase(sample_->infobase));
    });
  }

  double Change(int32_t (*change)(ZWND)) {
    SelectAll();
    return Time([&] { Done(change(window_)); });
  }
  // Returns the time in milliseconds until a program would show a progress dialog, which is one second after
  // the first progress event. Then cancels the work. Returns nullopt if the work is finished earlier.
  std::optional<int64_t> TimeUntilProgress(int32_t (*change)(ZWND)) {
    using namespace std::chrono;
    struct Host {
      steady_clock::time_point start = steady_clock::now();
      std::optional<steady_clock::time_point> heard{}, shown{};
    } host;
    SelectAll();
    host.start = steady_clock::now();
    const auto hear = [](void* user, uint32_t event, uintptr_t, uintptr_t) -> int32_t {
      Host& host = *static_cast<Host*>(user);
      if (event != DOCUMENT_EVENT_WORK) return 0;
      const auto now = steady_clock::now();
      if (!host.heard) host.heard = now;
      if (!host.shown && now - *host.heard > 1s) host.shown = now;
      return host.shown.has_value();
    };
    Document_SetEventHandler(window_, hear, &host);
    change(window_);
    Document_SetEventHandler(window_, nullptr, nullptr);
    if (!host.shown) return std::nullopt;
    return duration_cast<milliseconds>(*host.shown - host.start).count();
  }
  // If `stops` is true, the user cancels at the last record, which undoes all replacements.
  double ReplaceAll(const char* find, const char* replacement, bool stops) {
    Document_StartOfView(window_, 0);
    int64_t left = stops ? static_cast<int64_t>(texts_.size()) - 1 : INT64_MAX;
    const tagDOCUMENTFINDA request{
        .find = find,
        .replacement = replacement,
        .matchCase = 1,
        .wholeWord = 1,
        .mode = DOCUMENT_REPLACE_ALL,
        .stop = [](void* left) -> int32_t { return --*static_cast<int64_t*>(left) == 0; },
        .user = &left};
    return Time([&] {
      const int32_t code = Document_FindReplaceA(window_, &request, nullptr);
      if (code != ZRCTRL_NO_DATA) Done(code);
    });
  }

 private:
  void SelectAll() { Document_SetSelection(window_, DOCUMENT_END, DOCUMENT_END, 0, 0); }

  const Texts& texts_;
  std::optional<SampleInfobase> sample_;
  ZWND window_;
};

int32_t Delete(ZWND window) {
  return Document_Delete(window, 1, 1);
}
int32_t MakeBold(ZWND window) {
  const tagTAVCHARA bold = document::ParseCharFormat("bold=1");
  return Document_SetCharFormat(window, &bold);
}

Rows Run(const Texts& texts) {
  Rows rows;
  double writing = 0;
  const auto add = [&](const char* name, double time) { rows.push_back({name, time, writing}); };
  writing = Time([book = std::make_shared<Book>(texts)] {
    book->Write();
    book->Save();
  });
  {
    Book fresh(texts);
    add("deleting everything", fresh.Change(Delete));
    add("  its Undo", fresh.Change(Document_Undo));
    add("  deleting it again", fresh.Change(Delete));
    add("  its Undo", fresh.Change(Document_Undo));
    add("making everything bold", fresh.Change(MakeBold));
    add("  its Undo", fresh.Change(Document_Undo));
    add("copying everything", fresh.Change(Document_Copy));
    add("cutting everything", fresh.Change(Document_Cut));
    add("  pasting it again", fresh.Change([](ZWND window) { return Document_Paste(window, 0, 1); }));
  }
  {
    Book found(texts);
    found.ShowHits("that");
    add("deleting everything while its hits show", found.Change(Delete));
    add("  its Undo", found.Change(Document_Undo));
  }
  {
    Book replaced(texts);
    // This must be the first change after the last save. Only this change includes the time for locking each
    // record against other users.
    add("replacing a word everywhere", replaced.ReplaceAll("and", "plus", false));
    add("replacing it again, and back at Stop", replaced.ReplaceAll("plus", "and", true));
    replaced.ShowHits("plus");
    add("the same while its hits show", replaced.ReplaceAll("plus", "and", false));
  }
  Book twice(texts);
  twice.Write();
  twice.Save();
  writing *= 2;
  add("making a text bold that was imported twice", twice.Change(MakeBold));
  add("  its Undo", twice.Change(Document_Undo));
  add("deleting a text that was imported twice", twice.Change(Delete));
  add("  its Undo", twice.Change(Document_Undo));
  add("  deleting it again", twice.Change(Delete));
  return rows;
}

void PrintMemory(const Texts& texts) {
  Book book(texts);
  std::ofstream("/proc/self/clear_refs") << "5";  // resets the peak memory
  const double before = Megabytes("VmRSS:");
  book.Change(Delete);
  book.Change(Document_Undo);
  printf("Deleting everything and its Undo take %.0f MB.\n", Megabytes("VmHWM:") - before);
}

// The printed time should be little more than a second, because programs show a progress dialog one second
// after the first progress event.
void PrintProgress(const Texts& texts) {
  Book book(texts);
  const auto time = book.TimeUntilProgress(MakeBold);
  if (time)
    printf("Ctrl+A and Ctrl+B show their progress after %lld ms.\n", static_cast<long long>(*time));
  else
    printf("Ctrl+A and Ctrl+B are done before they show any progress.\n");
}

// If search results are shown, saving must not take much longer than without them.
void PrintSaving(const Texts& texts) {
  constexpr char kPhrase[] = "[orderedprox,0:of the]";
  Book book(texts);
  book.RewriteAndSave();
  const double alone = book.RewriteAndSave(), search = book.Ask(kPhrase), again = book.Ask(kPhrase);
  const double saving = book.RewriteAndSave();
  printf("Finding a phrase takes %.0f ms, and %.1f ms when it is asked for again.\n", search, again);
  printf(
      "Saving a record takes %.0f ms, and %.0f ms with the phrase's hits: %.2f times as long (goal %.1f).\n",
      alone, saving, saving / alone, kMaxRatioToWriting);
}

Texts Take(const Texts& verses, uint32_t count) {
  Texts texts;
  for (uint32_t at = 0; at < count; ++at)
    texts.push_back((at % kRecordsOfChapter ? "" : "{level Chapter}") + verses[at % verses.size()]);
  return texts;
}

}  // namespace

int main(int count, char** arguments) {
  Desk_InitializeToolkit();
  Done(ZrCtrl_Initialize(0));
  const uint32_t records = count > 1 ? static_cast<uint32_t>(std::stoul(arguments[1])) : kRecords;
  WriteBibleTexts();
  Texts verses;
  ForEachText([&](const std::string& verse) {
    if (!verse.empty()) verses.push_back(verse);
  });
  const Rows small = Run(Take(verses, records / 10)), large = Run(Take(verses, records));
  printf("%-42s %12s %12s %7s %5s %8s %5s\n", "", "a tenth", "all", "growth", "goal", "writing", "goal");
  for (size_t at = 0; at < large.size(); ++at) {
    const auto& [name, time, writing] = large[at];
    printf("%-42s %9.0f ms %9.0f ms %7.1f %5.0f %8.2f %5.1f\n", name.c_str(), small[at].time, time,
           time / small[at].time, kMaxGrowth, time / writing, kMaxRatioToWriting);
  }
  PrintMemory(Take(verses, records));
  PrintProgress(Take(verses, records));
  PrintSaving(Take(verses, records));
  ZrCtrl_Terminate();
  std::filesystem::remove(kInfobase);
}
