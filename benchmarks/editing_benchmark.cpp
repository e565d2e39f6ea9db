// Edits the King James Bible in the document window and in Qt's text editor, and prints the times of the
// window relative to the editor. Changes to many records are compared with direct calls to the engine. All
// times of windows include painting.
#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QTextEdit>
#include <filesystem>

#include "controls/document/testing/sample_infobase.h"
#include "controls/document_editing_api.h"
#include "painted_time.h"
#include "platform/desk/clipboard.h"
#include "platform/desk/desktop.h"
#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "sample_texts.h"

namespace {

using namespace desk;
using document::RequireSuccess;
using document::SampleInfobase;
using Texts = std::vector<std::string>;

constexpr ZSIZE kSize{900, 700};
constexpr int kRounds = 3, kKeys = 60;
// These also set how many verses the book must have. The table takes verses up to index 1,999, and
// the engine's loop takes them up to index 9,999.
constexpr uint32_t kManyRecords = 10000, kTableRows = 1000;
constexpr size_t kMegabyte = 1 << 20;
constexpr char kInfobase[] = "editing_benchmark.tav", kMissingWord[] = "xylophone";
constexpr std::string_view kTyped = "some more words ";

// For codes from the controls, whose error text it prints. Codes from the engine go through
// `RequireSuccess`.
void Done(int32_t code) {
  if (code != 0) Fail(ZrCtrl_GetErrorA());
}

// All books use the same file name, so only one may exist at a time. The comma expression removes
// a leftover file before the base class gets the name; the constructor's body would be too late
// for that.
struct Book : SampleInfobase {
  explicit Book(const Texts& records) : SampleInfobase((std::filesystem::remove(kInfobase), kInfobase)) {
    AddHighlighter("Yellow", "back=0x80FFFF");
    SetRecords(records);
  }
};

// The window is a member, so it is created after the infobase and before the constructor's body,
// which already uses it. The destructor destroys it while the infobase still exists.
struct Window : Book {
  explicit Window(const Texts& records) : Book(records) {
    Document_SetZoom(window, 100);
    Document_SetUndoLevels(window, 100);
    Done(Document_SetBinderPage(window, page));
    // Paints the first screen now, so that it isn't added to the first measured step.
    QApplication::processEvents();
  }
  ~Window() { Wnd_Destroy(window); }

  const ZWND window = Wnd_Create({.className = kDocumentClass,
                                  .style = WS_VISIBLE | WS_VSCROLL,
                                  .rect = ZRECT::FromPositionAndSize({}, kSize)});
};

struct Editor : QTextEdit {
  explicit Editor(const std::string& text) {
    setFont(QFont("Times New Roman", 12));
    document()->setDocumentMargin(24);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    resize(ToQt(kSize));
    show();
    setPlainText(ToQt(text));
    // Asking for the size finishes the layout of the whole text. Otherwise the rest of it would
    // fall into the measured times.
    document()->size();
    QApplication::processEvents();
  }
};

// The same variable goes through all rounds, starting at a value that any real time undercuts. The
// least time is the one least disturbed by other work on the machine.
double LeastOfRounds(int count, const std::function<void()>& step) {
  double least = 1e9;
  for (int round = 0; round < kRounds; ++round) MeasureWithPainting(least, count, step);
  return least;
}

// For changes that can't be repeated on the same data, such as deleting records.
double Once(const std::function<void()>& step) {
  double time = 1e9;
  MeasureWithPainting(time, 1, step);
  return time;
}

// The ratio is the window's time divided by the other one: 5 ms against 10 ms prints 0.50. The
// goal is only printed next to it and isn't checked.
void Print(const char* what, double own, double other, double goal) {
  printf("%-34s %10.2f ms %10.2f ms %7.2f %5.1f\n", what, own, other, own / other, goal);
}

double KeyInTheMiddle(Editor& editor) {
  QTextCursor cursor = editor.textCursor();
  cursor.setPosition(editor.document()->characterCount() / 2);
  editor.setTextCursor(cursor);
  // Kept outside the step, so that typing continues through the phrase from key to key and from
  // round to round. The phrase has 16 characters, so the 17th key is its first letter again.
  size_t typed = 0;
  return LeastOfRounds(kKeys, [&] {
    // The editor inserts the text of the event, so the key code can stay 0.
    QKeyEvent key(QEvent::KeyPress, 0, {}, QChar(kTyped[typed++ % kTyped.size()]));
    QApplication::sendEvent(&editor, &key);
  });
}

double KeyInTheMiddle(const std::string& record) {
  const Window own({record});
  Document_EndOfView(own.window, 0);
  // The caret at the end of the only record gives the length as the window counts it. The length
  // of the string wouldn't do, because it includes codes such as {p}.
  const uint32_t middle = Document_GetCaretPos(own.window) / 2;
  // Both ends are equal, which places the caret without selecting anything that the first key
  // would replace.
  Document_SetSelection(own.window, 0, middle, 0, middle);
  size_t typed = 0;
  return LeastOfRounds(
      kKeys, [&] { Wnd_Send(own.window, WM_CHAR, static_cast<uintptr_t>(kTyped[typed++ % kTyped.size()])); });
}

void CompareTyping(const Texts& verses, const std::string& plain) {
  std::string whole, paragraph, table = "{table}";
  for (const std::string& verse : verses) {
    whole += verse + "{p}";
    // Stops at the first verse that reaches a megabyte, so the paragraph is longer by less than
    // one verse and its space.
    if (paragraph.size() < kMegabyte) paragraph += verse + ' ';
  }
  // Each row holds its number and two verses that are 1,000 apart. Row 0 takes verses 0 and 1000,
  // and row 999 takes 999 and 1999 and closes the table instead of starting another row.
  for (uint32_t row = 0; row < kTableRows; ++row)
    table += std::to_string(row) + "{c}" + verses[row] + "{c}" + verses[row + kTableRows] +
             (row + 1 < kTableRows ? "{r}" : "{/table}");
  Editor editor(plain);
  // Measured once, with the book as plain text, and used as the other side for all three kinds of
  // record.
  const double other = KeyInTheMiddle(editor);
  Print("a key, the book as one record", KeyInTheMiddle(whole), other, 0.5);
  Print("a key, a paragraph of a megabyte", KeyInTheMiddle(paragraph), other, 0.5);
  Print("a key, a table of 1,000 rows", KeyInTheMiddle(table), other, 0.5);
}

void ComparePasting(const std::string& plain) {
  QApplication::clipboard()->setText(ToQt(plain));
  Editor editor("");
  const Window own({""});
  Print("pasting the book", Once([&] { Done(Document_Paste(own.window, CF_TEXT, 1)); }),
        Once([&] { editor.paste(); }), 1);
}

void CompareSearching(const Texts& verses, const std::string& plain) {
  Editor editor(plain);
  // The word must not occur in the book, so that the search runs to the end. A failed search
  // leaves the cursor in place, and each round starts from the same position.
  const double other = LeastOfRounds(1, [&] { editor.find(kMissingWord); });
  std::string whole;
  for (const std::string& verse : verses) whole += verse + "{p}";
  for (const auto& [what, records] :
       {std::pair("no such word, one record", Texts{whole}), {"no such word, a record a verse", verses}}) {
    const Window own(records);
    const tagDOCUMENTFINDA request{.find = kMissingWord, .mode = DOCUMENT_FIND};
    Print(what,
          LeastOfRounds(1,
                        [&] {
                          // Goes back to the start in each round, so that each search covers the
                          // whole text.
                          Document_StartOfView(own.window, 0);
                          Document_FindReplaceA(own.window, &request, nullptr);
                        }),
          other, 1);
  }
}

// Measures a change to many records without a window. Locks all records first. Like the window, which needs
// the old text for Undo, it also reads each record before changing it.
double EngineAlone(const Texts& verses,
                   const std::function<void(Book&, const tagTAVID&, const std::string&)>& change) {
  // Filled before the clock starts, so only locking, reading and changing are timed.
  Book book(verses);
  return Once([&] {
    RequireSuccess(Tav_LockPageRecords(book.page, 0, kManyRecords));
    // Runs from 9,999 down to 0. A change may delete its record, and in this direction the indexes
    // of the records still to come stay valid.
    for (uint32_t index = kManyRecords; index-- > 0;) {
      tagTAVID id;
      RequireSuccess(Tav_GetRecordID(book.page, index, &id));
      RequireSuccess(Tav_ReadPageRecordsA(
          book.page, index, 1, [](void*, uint32_t, uintptr_t, uintptr_t) { return 1; }, nullptr));
      change(book, id, verses[index]);
    }
  });
}

double InWindow(const Texts& verses, const std::function<int32_t(const Window&)>& change) {
  const Window own(verses);
  // Selects from the start of the first record to the start of record 10,000, which is exactly the
  // first 10,000 records. Selecting isn't part of the measured time.
  Document_SetSelection(own.window, kManyRecords, 0, 0, 0);
  return Once([&] { Done(change(own)); });
}

void CompareManyRecords(const Texts& verses) {
  Print(
      "deleting 10,000 records",
      InWindow(verses, [](const Window& own) { return Document_Delete(own.window, 1, 1); }),
      EngineAlone(verses, [](Book& book, const tagTAVID& id,
                             const std::string&) { RequireSuccess(Tav_DestroyPageRecord(book.page, &id)); }),
      1.5);
  // This may take five times as long as without the window. The window locks and writes the records one by
  // one, because the user can stop at any time, but `EngineAlone` locks all of them at once.
  const Texts some(verses.begin(), verses.begin() + kManyRecords);
  Print("replacing a word in 10,000 records",
        InWindow(some,
                 [](const Window& own) {
                   // Drops the selection made by `InWindow` and lets the replacement begin at the
                   // first record.
                   Document_StartOfView(own.window, 0);
                   const tagDOCUMENTFINDA request{
                       .find = "and", .replacement = "plus", .wholeWord = 1, .mode = DOCUMENT_REPLACE_ALL};
                   const int32_t code = Document_FindReplaceA(own.window, &request, nullptr);
                   // Running out of further matches is the expected end of replacing all, so this
                   // code must not reach `Done`, which would end the program.
                   return code == ZRCTRL_NO_DATA ? 0 : code;
                 }),
        EngineAlone(some,
                    [](Book& book, const tagTAVID& id, const std::string& verse) {
                      tagTAVRECORD* record = nullptr;
                      RequireSuccess(Tav_OpenPageRecord(book.page, &id, &record));
                      // Writes the verse back as it was. What counts here is the cost of opening,
                      // writing and closing a record, not the new text.
                      RequireSuccess(Tav_WriteRecordA(
                          record, TXR_TEXT, reinterpret_cast<uintptr_t>(verse.data()), verse.size()));
                      RequireSuccess(Tav_CloseRecord(record, nullptr));
                    }),
        5);
  Print("highlighting 10,000 records",
        InWindow(
            verses,
            [](const Window& own) { return Document_SetHighlighter(own.window, &own.names.at("Yellow")); }),
        EngineAlone(verses,
                    [](Book& book, const tagTAVID& id, const std::string& verse) {
                      tagTAVRECORD* record = nullptr;
                      RequireSuccess(Tav_OpenPageRecord(book.page, &id, &record));
                      // The highlighter is switched on before the text, so that it applies to the
                      // whole verse written after it.
                      RequireSuccess(Tav_WriteRecordA(record, TXR_HIGHLIGHTER, 1,
                                                      reinterpret_cast<uintptr_t>(&book.names.at("Yellow"))));
                      RequireSuccess(Tav_WriteRecordA(
                          record, TXR_TEXT, reinterpret_cast<uintptr_t>(verse.data()), verse.size()));
                      RequireSuccess(Tav_CloseRecord(record, nullptr));
                    }),
        1.5);
}

}  // namespace

int main() {
  Desk_InitializeToolkit();
  Done(ZrCtrl_Initialize(0));
  WriteBibleTexts();
  Texts verses;
  std::string plain;
  ForEachText([&](const std::string& verse) {
    // Skips empty texts for both sides, so that the editor and the window get the same verses.
    if (verse.empty()) return;
    verses.push_back(verse);
    plain += verse + '\n';
  });
  printf("%-34s %13s %13s %7s %5s\n", "", "window", "other", "ratio", "goal");
  CompareTyping(verses, plain);
  ComparePasting(plain);
  CompareSearching(verses, plain);
  CompareManyRecords(verses);
  // Each comparison destroys its own windows and infobases before it returns, so none are left
  // when the controls shut down.
  ZrCtrl_Terminate();
  std::filesystem::remove(kInfobase);
}
