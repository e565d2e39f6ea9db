// Builds a new edition of a law book in which a tenth of the paragraphs have changed, based on the previous
// edition. Prints how many of 500 notes find their paragraph in the new edition. The goal is 95 % of the
// notes whose paragraph still exists. Also prints how much longer this takes than building without the
// previous edition.
#include <chrono>
#include <filesystem>
#include <unordered_map>

#include "manager/tav.h"
#include "sample_texts.h"

namespace {

// Generates a law book and an amended copy of it, builds the first as master and the second twice
// against that master, with and without TAVCREATE_CONTINUE, and compares the record IDs. Paragraph
// numbers tie the editions together, because an amendment keeps them. Each paragraph becomes one
// record in book order, so index i of a Book and index i of its ID list mean the same paragraph.
// The exit code is 1 when too few notes are found, so a script can use the result.
constexpr uint32_t kParagraphs = 200'000, kInChapter = 40, kNotes = 500;

struct Paragraph {
  uint32_t number;  // identifies the paragraph in all editions
  bool isHeading;
  std::string text;
};
using Book = std::vector<Paragraph>;

void Must(int32_t result) {
  if (result != TAV_OK) Fail(Tav_GetErrorA());
}

// Holds one random sequence with a fixed seed, so each run makes the same changes and picks the
// same notes as long as the calls keep their order. An extra draw anywhere alters what is
// generated after it.
class Author {
 public:
  Book Write() {
    Book book;
    while (book.size() < kParagraphs) book.push_back(WriteParagraph(book.size() % kInChapter == 0));
    return book;
  }
  // Returns the next edition: some paragraphs are changed, moved, removed or added.
  Book Amend(const Book& before) {
    Book book;
    for (const Paragraph& paragraph : before) {
      // A single draw decides what happens to a paragraph: 5 of the 50 values change something,
      // which gives the tenth. A heading that draws 0 is kept unchanged.
      const size_t change = random_() % 50;
      if (change == 0 && !paragraph.isHeading) continue;
      book.push_back(paragraph);
      if (change == 1) book.push_back(WriteParagraph(false));
      // Exchanges the paragraph with the one eight places earlier: with ten in the book, index 9
      // and index 1.
      if (change == 2 && book.size() > 9) std::swap(book.back(), book[book.size() - 9]);
      // The remainder needs a text that isn't empty. WriteParagraph guarantees this with at least
      // four words, each followed by a space.
      if (change == 3 || change == 4)
        book.back().text.insert(random_() % paragraph.text.size(), " not only ");
    }
    return book;
  }
  size_t Pick(size_t count) { return random_() % count; }

 private:
  Paragraph WriteParagraph(bool isHeading) {
    Paragraph paragraph{++last_, isHeading, {}};
    for (size_t words = isHeading ? 4 : 5 + random_() % 80; words; --words)
      paragraph.text += MakeWord(1 + random_() % (random_() % 2 ? 50 : 20'000)) + ' ';
    return paragraph;
  }

  std::mt19937 random_{1};
  uint32_t last_ = 0;
};

tagTAV* Build(tagTAVSESSION* session, const char* file, const Book& book, tagTAV* master, uint32_t flags,
              double* seconds = nullptr) {
  const auto start = std::chrono::steady_clock::now();
  std::filesystem::remove(file);
  tagTAVCREATEOPTIONSA options;
  tagTAVSTYLE style;
  tagTAVPARA para;
  tagTAVCHARA format;
  TAV_INIT(options), TAV_INIT(style), TAV_INIT(para), TAV_INIT(format);
  options.flags = TAVCREATE_HEADINGS | TAVCREATE_PHRASES | flags;
  options.compression = 1;
  para.mask = format.mask = UINT32_MAX;
  options.master = master;
  tagTAV* infobase;
  tagTAVID chapter;
  tagTAVRECORD* record;
  Must(Tav_CreateInfobaseA(session, file, &options, &infobase));
  Must(Tav_AddLevelA(infobase, "Chapter", "Normal Level", &style, &para, &format, nullptr, &chapter));
  Must(Tav_CreateRecord(infobase, nullptr, nullptr, &record));
  for (const Paragraph& paragraph : book) {
    // A break separates two records, so none comes before the first paragraph. The address
    // comparison works because the loop variable is a reference into the book.
    if (&paragraph != &book.front()) Must(Tav_WriteRecordA(record, TXR_RECORD_BREAK, 0, 0));
    if (paragraph.isHeading)
      Must(Tav_WriteRecordA(record, TXR_LEVEL_ID, reinterpret_cast<uintptr_t>(&chapter), 0));
    Must(Tav_WriteRecordA(record, TXR_TEXT, reinterpret_cast<uintptr_t>(paragraph.text.data()),
                          paragraph.text.size()));
  }
  Must(Tav_CloseRecord(record, nullptr));
  Must(Tav_CommitA(infobase, nullptr, nullptr));
  if (seconds) *seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  return infobase;
}

std::vector<tagTAVID> ReadIds(tagTAV* infobase, size_t count) {
  std::vector<tagTAVID> ids(count);
  tagTAVPAGE* page;
  tagTAVBINDER* binder;
  const char* all = "[include:[universe]]";
  Must(Tav_CreateBinderA(infobase, "", 1, &all, &page, &binder));
  for (uint32_t i = 0; i < count; ++i) Must(Tav_GetRecordID(page, i, &ids[i]));
  Tav_DestroyBinder(binder);
  return ids;
}

}  // namespace

int main() {
  tagTAVSESSION* session;
  Must(Tav_Initialize(0x409));
  Must(Tav_CreateSession(&session));
  Author author;
  const Book first = author.Write(), second = author.Amend(first);
  tagTAV* master = Build(session, "first.tav", first, nullptr, 0);
  double afresh, continued;
  Tav_CloseInfobase(Build(session, "afresh.tav", second, master, TAVCREATE_DEFINITIONS, &afresh));
  tagTAV* next =
      Build(session, "second.tav", second, master, TAVCREATE_DEFINITIONS | TAVCREATE_CONTINUE, &continued);

  const std::vector<tagTAVID> ids = ReadIds(master, first.size()), nextIds = ReadIds(next, second.size());
  std::unordered_map<uint32_t, tagTAVID> now;
  for (size_t i = 0; i < second.size(); ++i) now[second[i].number] = nextIds[i];
  uint32_t still = 0, found = 0;
  for (uint32_t note = 0; note < kNotes; ++note) {
    const size_t i = author.Pick(first.size());
    const auto paragraph = now.find(first[i].number);
    // Removed paragraphs don't count against the result, as no new edition could contain them.
    if (paragraph == now.end()) continue;
    ++still;
    found += paragraph->second == ids[i];
  }
  printf("%u notes: %u paragraphs are still there, %u found (%.1f %%)\n", kNotes, still, found,
         100.0 * found / still);
  printf("building takes %.2f of the time\n", continued / afresh);
  Tav_Terminate();
  for (const char* file : {"first.tav", "afresh.tav", "second.tav"}) std::filesystem::remove(file);
  // Compares with 95 % in whole numbers: with 490 paragraphs still there, 466 found give 9320
  // against 9310 and pass, while 465 give 9300 and fail.
  return found * 20 < still * 19;
}
