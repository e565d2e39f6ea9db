/*
 * Turns a DocumentBuilder into the bytes of a complete Word file. A Writer first joins all texts
 * into one string of 16-bit characters and notes where formatted runs, notes, fields, shapes and
 * bookmarks lie. It then stores this string in pieces, translates the run ends to file offsets and
 * packs them into pages. The other tables follow, and the header comes last because it holds the
 * offsets and sizes of what precedes it. The steps communicate through members of the Writer, so
 * their order matters. The free functions at the end pack numbers and formats for the Writer and
 * for tests.
 */
#include "filters/word/testing/document_builder.h"

#include <algorithm>
#include <utility>

#include "platform/code_page.h"
#include "platform/little_endian_reader.h"

namespace word::test {
namespace {

// Property pages begin at multiples of this size. Half of an even offset within a page is at most
// 255, so WritePages() can store it in one byte.
constexpr size_t kPage = 512;
// Takes the first character of each placeholder string, so that the code below can compare single
// characters.
constexpr char16_t kSection = *SECTION, kBookmark = *BOOKMARK, kOwnMark = *OWN_MARK, kEndnote = *ENDNOTE;

template <typename Number>
std::string Little(std::initializer_list<int64_t> values) {
  std::string bytes;
  platform::AppendLittleEndian<Number>(&bytes, values);
  return bytes;
}

// Appends zeros up to the next multiple of `unit`: 5 bytes with the unit 2 become 6, while 6 bytes
// or an empty string stay unchanged. Callers also use this to fill records of a fixed size, which
// requires input of 1 to `unit` bytes, because longer input grows to the next multiple.
std::string Padded(std::string bytes, size_t unit) {
  bytes.resize((bytes.size() + unit - 1) / unit * unit);
  return bytes;
}

// The count excludes its own byte and must fit into it, so `bytes` can't be longer than 255 bytes.
std::string Counted8(const std::string& bytes) {
  return PackBytes({std::ssize(bytes)}) + bytes;
}
// `more` changes the stored count without adding bytes. Callers pass 2 if the count includes its
// own two bytes: 10 bytes then get the count 12.
std::string Counted16(const std::string& bytes, int64_t more = 0) {
  return PackWords({std::ssize(bytes) + more}) + bytes;
}
// Each code point becomes one 16-bit unit, so the text must not contain code points above 0xFFFF.
std::string Wide(const std::string& text) {
  const std::u32string codes = platform::Decode(text, platform::kUtf8);
  return test::MakeWideText(std::u16string(codes.begin(), codes.end()));
}
// Counts characters instead of bytes: "Quote" gets the count 5, followed by 10 bytes.
std::string CountedWide(const std::string& text) {
  const std::string wide = Wide(text);
  return PackWords({std::ssize(wide) / 2}) + wide;
}

// Builds a table of n + 1 ascending positions followed by n entries. Both parts grow separately,
// because all positions are stored before the first entry. Entries of one table must have equal
// sizes.
struct Positions {
  void Add(size_t position, const std::string& entry = {}) {
    positions += PackLongs({static_cast<int64_t>(position)});
    entries += entry;
  }
  std::string End(size_t last) const {
    // Without positions, the closing position is omitted too, so that an unused table has the size
    // 0 in the header.
    return positions.empty() ? "" : positions + PackLongs({static_cast<int64_t>(last)}) + entries;
  }

  std::string positions, entries;
};

// A run begins where the previous one ends, so only its end is stored. The end is a text position
// in `characters_` and `paragraphs_`, but a file offset in the result of ByOffsets().
struct Run {
  size_t end;
  std::string modifiers;
};

class Writer {
 public:
  explicit Writer(const DocumentBuilder& doc)
      : doc_(doc), version_(doc.version), isNew_(version_ == kWord97) {}

  std::string Write() {
    AddText();
    // Reserves zeros for the header, which Finish() fills in when all offsets are known. The
    // longest header, that of Word 97, takes 898 of these 1024 bytes.
    stream_.resize(DocumentBuilder::kDataStart);
    if (!isNew_) stream_ = Padded(stream_ + doc_.data, kPage);
    textStart_ = stream_.size();
    WritePieces();
    textEnd_ = stream_.size();
    // Characters must come before paragraphs, because Finish() reads their page numbers and counts
    // by index, characters first.
    WritePages(12, characters_, false);
    WritePages(13, paragraphs_, true);
    AddSections();
    AddDefinitions();
    // Runs after all tables have been generated, so that the tables of the document replace them,
    // and before Finish() computes sizes and offsets.
    for (const auto& [number, bytes] : doc_.tables) tables_[number] = bytes;
    return Finish();
  }

 private:
  struct Piece {
    size_t begin, end, offset, width;
  };

  // ---- The text

  void AddText() {
    // The main text must come first and must not be empty: Enter() recognizes it by a `start_` of
    // 0. The tables below are closed right afterwards, while the size of the text is still the end
    // of the main text.
    AddSubdocument({doc_.text}, 16, 0);
    tables_[2] = footnotes_.End(text_.size());
    tables_[4] = comments_.End(text_.size());
    tables_[46] = endnotes_.End(text_.size());
    tables_[isNew_ ? 40 : 38] = shapes_.End(text_.size());
    AddSubdocument(doc_.footnotes, 18, 3);
    // Empty stories precede the headers, six in Word 97 and two in older versions. Without
    // headers, they are omitted as well, and the subdocument stays empty.
    std::vector<Spans> headers(doc_.headers.empty() ? 0 : isNew_ ? 6 : kSeparators);
    headers.insert(headers.end(), doc_.headers.begin(), doc_.headers.end());
    AddSubdocument(headers, 17, 11);
    tables_[isNew_ ? 41 : 39] = headerShapes_.End(text_.size() - start_);
    // Keeps the place of a subdocument that isn't generated. Without this zero, the length of the
    // comments and all later lengths would move forward by one place in the file header.
    lengths_.push_back(0);
    AddSubdocument(doc_.comments, 19, 5);
    AddSubdocument(doc_.endnotes, 48, 47);
    AddSubdocument(doc_.textBoxes, 57, 56);
    AddSubdocument(doc_.headerTextBoxes, 59, 58);
    // Bookmarks can lie in any subdocument and have positions in the whole text, so their table is
    // closed last.
    tables_[22] = bookmarks_.End(text_.size());
  }

  // Appends one subdocument and stores the starts of its stories and its fields relative to its
  // own start. A `storyTable` of 0 means that the text has no table of stories.
  void AddSubdocument(const std::vector<Spans>& stories, uint32_t fieldTable, uint32_t storyTable) {
    start_ = text_.size();
    fields_ = {};
    Positions starts;
    const bool isOfShapes = storyTable == 56 || storyTable == 58;
    // Numbers the text boxes in the same way as Enter() numbers the shapes, so that the nth text
    // box belongs to the nth shape mark: 1, 2 and so on in the main text, 100, 101 and so on in
    // headers.
    int64_t shape = storyTable == 58 ? kFirstHeaderShape : 1;
    for (const Spans& story : stories) {
      starts.Add(text_.size() - start_,
                 isOfShapes && isNew_ ? std::string(14, 0) + PackLongs({shape++, 0}) : "");
      for (const Span& span : story) AddSpan(span);
    }
    if (storyTable && !stories.empty()) {
      // Tables of notes and headers have one position more than those of text boxes: two notes
      // give their two starts and the end twice. The paragraph mark added below lies after this
      // end, but counts toward the length of the subdocument.
      if (!isOfShapes) starts.Add(text_.size() - start_);
      tables_[storyTable] = starts.End(text_.size() - start_);
      AddSpan({u"\r"});
    }
    tables_[fieldTable] = fields_.End(text_.size() - start_);
    lengths_.push_back(static_cast<int64_t>(text_.size() - start_));
  }

  void AddSpan(const Span& span) {
    for (size_t i = 0; i < span.text.size(); ++i) {
      const char16_t sign = span.text[i];
      // Must run before the character is appended, because it takes the current size of the text
      // as the position of the sign.
      Enter(sign, std::u16string_view(span.text).substr(i + 1));
      if (sign == kBookmark || sign == kOwnMark) continue;
      const char16_t character = sign == kSection ? 12 : sign == kEndnote ? 2 : sign;
      // The mask has the bits 1, 2, 5, 8, 19, 20 and 21, the codes of the special characters. The
      // comparison with 22 keeps the shift within the range of an int.
      const bool isSpecial = character < 22 && (1 << character & 0x380126);
      // Closes the run before the special character, so that the second call below gives it a run
      // of its own with the additional format.
      if (isSpecial) EndRun(span.chp);
      // Word 2.0 stores two characters for each mark: "\r\a" for a cell and "\r\n" for a
      // paragraph. Later positions therefore differ from those in the other versions.
      if (version_ == kWord2 && character == '\a') text_ += u'\r';
      text_ += character;
      if (version_ == kWord2 && character == '\r') text_ += u'\n';
      if (isSpecial) EndRun(Special(span.chp));
      if (character == '\r' || character == '\a' || sign == kSection)
        paragraphs_.push_back({text_.size(), Papx(span)});
    }
    EndRun(span.chp);
  }

  // Records the position of a sign in the tables that refer to it. `rest` ends with the span, so
  // the keyword of a field must be in the same span as the start of the field.
  void Enter(char16_t sign, std::u16string_view rest) {
    static const std::map<std::u16string_view, int64_t> kTypes = {
        {u"REF", 3},         {u"PAGE", 33},         {u"PAGEREF", 37},      {u"ASK", 38},
        {u"GOTOBUTTON", 50}, {u"MACROBUTTON", 51},  {u"AUTONUMOUT", 52},   {u"AUTONUMLGL", 53},
        {u"AUTONUM", 54},    {u"SYMBOL", 57},       {u"EMBED", 58},        {u"INCLUDEPICTURE", 67},
        {u"HYPERLINK", 88},  {u"TOC", 13},          {u"LINK", 56},         {u"DOCVARIABLE", 64},
        {u"SHAPE", 95},      {u"ADDIN", 81},        {u"ADDRESSBLOCK", 93}, {u"DATABOX", 86},
        {u"EQ", 49},         {u"FORMCHECKBOX", 71}, {u"FORMDROPDOWN", 83}, {u"NUMPAGES", 26},
        {u"STYLEREF", 10}};
    constexpr int64_t kAddIn = 81, kUnknown = 1;
    const size_t at = text_.size();
    // The section break is the last character of its section, so the next section starts one
    // character later.
    if (sign == kSection) sectionStarts_.push_back(at + 1);
    if (sign == kBookmark) bookmarks_.Add(at, std::string(version_ == kWord2 ? 2 : 4, 0));
    if (sign == 19) {
      rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
      // The keyword ends at a space, at the separator or at the end of the field: " PAGE \x14"
      // gives "PAGE" and the type 33.
      const auto type = kTypes.find(rest.substr(0, rest.find_first_of(u" \x14\x15")));
      if (type != kTypes.end())
        fields_.Add(
            at - start_,
            PackBytes({19, doc_.isFromLibreOffice && type->second == kAddIn ? kUnknown : type->second}));
    }
    if (sign == 8) {
      Positions& shapes = start_ ? headerShapes_ : shapes_;
      const int64_t number = std::ssize(shapes.positions) / 4 + (start_ ? kFirstHeaderShape : 1);
      shapes.Add(at - start_, isNew_ ? Padded(PackLongs({number}), 26) : PackLongs({0}) + PackWords({1}));
    }
    // References to notes and comments count only in the main text. In a footnote, the character 2
    // merely shows the number of the note and gets no entry.
    if (start_) return;
    // The entry is 1 for a numbered note and 0 for one with its own mark. As the placeholder
    // itself isn't stored, its position is that of the character after it.
    if (sign == 2 || sign == kOwnMark) footnotes_.Add(at, PackWords({sign == 2}));
    if (sign == kEndnote) endnotes_.Add(at, PackWords({1}));
    if (sign == 5)
      comments_.Add(at, isNew_ ? Padded(PackWords({2}) + Wide("JD"), 30)
                               : Padded(Counted8("JD"), version_ == kWord2 ? 6 : 20));
  }

  // In Word 2.0, a character format is a set of bits at fixed places, so the bit is set in the
  // second byte, which is added if necessary. The other versions get another modifier at the end.
  std::string Special(std::string chp) const {
    if (version_ != kWord2) return chp + (isNew_ ? MakeModifier(0x0855, 1) : PackBytes({117, 1}));
    chp.resize(std::max<size_t>(chp.size(), 2));
    chp[1] |= 2;
    return chp;
  }

  // Word 2.0 counts the headings down from 255: Heading 1 becomes 254 and Heading 2 becomes 253,
  // while other styles keep their numbers.
  std::string Papx(const Span& span) const {
    if (version_ != kWord2) return PackWords({span.style}) + span.pap;
    return Padded(PackBytes(
                      {span.style == kHeading1 || span.style == kHeading2 ? 255 - span.style : span.style}),
                  7) +
           span.pap;
  }

  // Does nothing if no text was added since the last run, so adjacent special characters and empty
  // spans don't create empty runs.
  void EndRun(const std::string& modifiers) {
    if (text_.size() > (characters_.empty() ? 0 : characters_.back().end))
      characters_.push_back({text_.size(), modifiers});
  }

  void WritePieces() {
    std::vector<size_t> cuts(doc_.pieceStarts.begin(), doc_.pieceStarts.end());
    cuts.insert(cuts.end(), {0, text_.size()});
    // Sorting, removing positions behind the text and removing duplicates guarantee that no piece
    // is empty, whatever positions a test passes.
    std::ranges::sort(cuts);
    std::erase_if(cuts, [&](size_t cut) { return cut > text_.size(); });
    cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
    // Runs from the last piece to the first, so that the order in the file is the reverse of that
    // in the text.
    for (size_t i = cuts.size() - 1; i-- > 0;) {
      const std::u16string_view text = std::u16string_view(text_).substr(cuts[i], cuts[i + 1] - cuts[i]);
      // Pieces with an odd index have 16-bit characters. Others have them only if a character
      // doesn't fit into one byte.
      const bool isWide = i % 2 || std::ranges::max(text) > 0xFF;
      if (!pieces_.empty()) stream_ = Padded(std::move(stream_), 8);
      pieces_.push_back({cuts[i], cuts[i + 1], stream_.size(), isWide ? 2u : 1u});
      stream_ += isWide ? test::MakeWideText(text) : std::string(text.begin(), text.end());
    }
    Positions table;
    // Reads the pieces backward, which restores the order of the text, because the positions in
    // the table must ascend.
    for (auto piece = pieces_.rbegin(); piece != pieces_.rend(); ++piece) {
      const auto offset = static_cast<int64_t>(piece->offset);
      table.Add(
          piece->begin,
          PackWords({0}) + PackLongs({piece->width == 2 ? offset : 2 * offset | 1 << 30}) + PackWords({0}));
    }
    const std::string bytes = table.End(text_.size());
    // Older files have no table of pieces, but `pieces_` is still needed by ByOffsets().
    if (!isNew_) return;
    if (!doc_.changes.empty()) tables_[33] = PackBytes({1}) + Counted16(doc_.changes);
    tables_[33] += PackBytes({2}) + PackLongs({std::ssize(bytes)}) + bytes;
  }

  // ---- Property pages

  std::vector<Run> ByOffsets(const std::vector<Run>& runs) const {
    // Visits the pieces in file order, so the offsets ascend. A run that extends over several
    // pieces is stored once for each of them. A run that ends at 7, in a piece from 4 to 10 at the
    // offset 1024 with 16-bit characters, gets the end 1024 + 3 * 2 = 1030.
    std::vector<Run> stored;
    for (const Piece& piece : pieces_) {
      // Covers the padding between two pieces with a run without format. Otherwise, the next run
      // would begin too early.
      if (!stored.empty() && stored.back().end < piece.offset) stored.push_back({piece.offset});
      for (auto run = std::ranges::upper_bound(runs, piece.begin, {}, &Run::end); run != runs.end(); ++run) {
        stored.push_back(
            {piece.offset + (std::min(run->end, piece.end) - piece.begin) * piece.width, run->modifiers});
        if (run->end >= piece.end) break;
      }
    }
    return stored;
  }

  // In Word 97, an odd size is stored as half of it, rounded up, and an even size as a zero and
  // then half of it: 5 bytes get the prefix 3, and 4 bytes get 0 and 2. Both results have 6 bytes.
  // Older paragraphs count 16-bit words.
  std::string WithCount(const std::string& modifiers, bool isParagraph) const {
    const int64_t size = std::ssize(modifiers);
    if (!isParagraph) return Counted8(modifiers);
    if (!isNew_) return PackBytes({(size + 1) / 2}) + Padded(modifiers, 2);
    return (size % 2 ? PackBytes({(size + 1) / 2}) : PackBytes({0, size / 2})) + modifiers;
  }

  // Fills each page from both ends: positions and entries grow from the start, formats grow down
  // from the end, and the last byte counts the runs. A new page begins when both would meet.
  void WritePages(uint32_t number, const std::vector<Run>& byPositions, bool isParagraph) {
    const size_t entrySize = !isParagraph || version_ == kWord2 ? 1 : isNew_ ? 13 : 7;
    const std::vector<Run> runs = ByOffsets(byPositions);
    stream_ = Padded(std::move(stream_), kPage);
    firstPages_.push_back(static_cast<int64_t>(stream_.size() / kPage));
    Positions pages;
    size_t reached = textStart_;
    for (auto run = runs.begin(); run != runs.end();) {
      const auto index = static_cast<int64_t>(stream_.size() / kPage);
      pages.Add(reached, isNew_ ? PackLongs({index}) : PackWords({index}));
      Positions head;
      std::string page(kPage, 0);
      for (size_t free = kPage - 2; run != runs.end(); ++run, ++page.back()) {
        const std::string stored =
            run->modifiers.empty() ? "" : Padded(WithCount(run->modifiers, isParagraph), 2);
        // The 8 bytes are the position of this run and the closing position of the page. A run
        // must fit into an empty page, as the outer loop advances only when a run has been stored.
        if (head.positions.size() + head.entries.size() + 8 + entrySize + stored.size() > free) break;
        page.replace(free -= stored.size(), stored.size(), stored);
        // Stores the start of the run and moves `reached` to its end. A first format of 4 bytes
        // lies at 506, so its entry is 253. The entry 0 means that the run has no format.
        head.Add(std::exchange(reached, run->end),
                 Padded(PackBytes({stored.empty() ? 0 : int64_t(free / 2)}), entrySize));
      }
      const std::string start = head.End(reached);
      stream_ += page.replace(0, start.size(), start);
    }
    pageCounts_.push_back(std::ssize(pages.positions) / 4);
    tables_[number] = pages.End(reached);
  }

  // ---- The other tables

  void AddSections() {
    std::string modifiers = doc_.section;
    // Sets one bit for each header: four headers give 15. The modifiers of the first section are
    // therefore never empty in older versions.
    if (!isNew_) modifiers += PackBytes({version_ == kWord2 ? 128 : 153, (1 << doc_.headers.size()) - 1});
    const auto counted = [&](const std::string& bytes) {
      return version_ == kWord2 ? Counted8(bytes) : Counted16(bytes);
    };
    const int64_t first = std::ssize(stream_);
    stream_ += counted(modifiers);
    const int64_t later = std::ssize(stream_);
    stream_ += counted(doc_.laterSections);
    Positions table;
    for (const size_t start : sectionStarts_) {
      const bool isPlain = (start ? doc_.laterSections : modifiers).empty();
      // A section without modifiers gets the offset -1 instead of a pointer to an empty list.
      const int64_t place = isPlain ? -1 : start ? later : first;
      table.Add(start, Padded(PackWords({0}) + PackLongs({place}), version_ == kWord2 ? 6 : 12));
    }
    tables_[6] = table.End(text_.size());
  }

  std::string Strings(const std::vector<std::string>& strings) const {
    std::string bytes;
    for (const std::string& one : strings) bytes += isNew_ ? CountedWide(one) : Counted8(one);
    if (strings.empty()) return {};
    return isNew_ ? PackWords({-1, std::ssize(strings), 0}) + bytes : Counted16(bytes, 2);
  }

  void AddDefinitions() {
    std::string fonts;
    for (const auto& [name, charSet] : {std::pair<std::string, int>{"Tms Rmn", 0}, {"Symbol", 2}}) {
      fonts += Counted8(version_ == kWord2 ? PackBytes({0x10, charSet}) + name + '\0'
                        : isNew_           ? Padded(PackBytes({0x10, 0, 0, charSet}), 39) + Wide(name + '\0')
                                           : PackBytes({0x10, 0, 0, charSet, 0}) + name + '\0');
    }
    tables_[15] = isNew_ ? PackWords({2, 0}) + fonts : Counted16(fonts, 2);
    tables_[1] = version_ == kWord2 ? Word2Styles() : Styles();
    tables_[21] = Strings(doc_.bookmarks);
    tables_[32] = Strings(doc_.information);
    // Sets the flags for two separators between the text and the notes. Word 2.0 stores the second flag in a
    // different bit than later versions.
    std::string& settings = tables_[31] = Padded(
        PackWords({version_ == kWord2 ? 0x300 : 0x900, version_ == kWord2 ? 2 : 4, 0, 0, 0, doc_.tabWidth}),
        52);
    // The format of footnotes is stored next to the fixed format 2 for endnotes: 3 gives 3 << 2 |
    // 2 << 6 = 140. Word 97 gets both again at the end.
    settings += PackWords({4, doc_.noteFormat << 2 | 2 << 6});
    if (isNew_) settings = Padded(settings, 492) + PackWords({doc_.noteFormat, 2, 0, 0});
  }

  std::string Styles() const {
    std::map<uint16_t, StyleEntry> styles = doc_.styles;
    const std::string italic = isNew_ ? MakeModifier(0x0836, 1) : PackBytes({86, 1});
    // Inserting doesn't replace existing keys, so styles from the document take precedence over
    // these.
    styles.insert({{0, {"Normal", 0}},
                   {kHeading1, {"Heading 1", 1, 1, 0, "", MakeBoldModifier(version_)}},
                   {kHeading2, {"Heading 2", 2, 1, kHeading1}},
                   {10, {"Default Paragraph Font", 65, 2}},
                   {11, {"Table Normal", 105, 3}},
                   {kStrong, {"Strong", 87, 2, 10, "", MakeBoldModifier(version_)}},
                   {kQuote,
                    {"Quote", 0xFFE, 1, 0,
                     isNew_ ? MakeModifier(0x840F, 720) : PackBytes({17}) + PackWords({720}), italic}}});
    const int64_t count = styles.rbegin()->first + 1, baseSize = isNew_ ? 10 : 8;
    std::string sheet = Counted16(Padded(PackWords({count, baseSize}), isNew_ ? 18 : 14));
    // A style is found by its place in the sheet, so unused numbers get a slot of size 0.
    for (uint16_t istd = 0; istd < count; ++istd) {
      std::string slot;
      if (const auto found = styles.find(istd); found != styles.end()) {
        const StyleEntry& style = found->second;
        // The third number must equal the count of format blocks appended below: one for a
        // character style, two for a paragraph style and three for a table style.
        slot = Padded(PackWords({style.builtIn, style.base << 4 | style.kind,
                                 style.kind == 2   ? 1
                                 : style.kind == 3 ? 3
                                                   : 2}),
                      baseSize);
        slot += isNew_ ? CountedWide(style.name) + PackWords({0}) : Counted8(style.name) + '\0';
        if (style.kind == 3) slot = Padded(slot, 2) + Counted16("table");
        if (style.kind != 2) slot = Padded(slot, 2) + Counted16(PackWords({istd}) + style.pap);
        slot = Padded(slot, 2) + Counted16(style.chp);
      }
      sheet = (isNew_ ? Padded(sheet, 2) : sheet) + Counted16(slot);
    }
    return sheet;
  }

  // Returns a style sheet with the styles from Heading 2 (code 253) to Quote.
  static std::string Word2Styles() {
    // The slots stand for the codes 253, 254, 255 and 0 and then for 1 to 16. The byte 255 marks a
    // missing entry, and 0 an empty one, so the headings and Normal have no stored name.
    const std::string none(kQuote - 1, '\xFF'), builtIn = PackBytes({0, 0, 255, 0}),
                                                allNone = "\xFF\xFF\xFF\xFF" + none;
    return PackWords({3}) + Counted16(builtIn + none + Counted8("Quote"), 2) +
           Counted16(allNone + Counted8(PackBytes({2})), 2) +
           Counted16(allNone + Counted8(std::string(7, 0) + PackBytes({17}) + PackWords({720})), 2) +
           PackWords({kQuote + 4}) + std::string(2 * (kQuote + 4), 0);
  }

  std::string Finish() {
    std::string table, places;
    // Word 97 keeps the tables in a stream of their own, and older versions append them to the
    // text. The offsets are relative to whichever is used.
    std::string& home = isNew_ ? table : stream_;
    for (uint32_t number = 0; number < (isNew_ ? 93 : 60); ++number) {
      const int64_t size = std::ssize(tables_[number]);
      places += PackLongs({std::ssize(home)}) + (version_ == kWord2 ? PackWords({size}) : PackLongs({size}));
      home += tables_[number];
    }
    std::string lengths;
    for (const int64_t length : lengths_) lengths += PackLongs({length});
    std::string header = PackWords({isNew_               ? 0xA5EC
                                    : version_ == kWord6 ? 0xA5DC
                                                         : 0xA5DB,
                                    isNew_ ? 193 : 101, 0, 0x409, 0, doc_.flags | (isNew_ ? 0x1200 : 0)});
    header =
        Padded(header, 24) + PackLongs({static_cast<int64_t>(textStart_), static_cast<int64_t>(textEnd_)});
    const std::string pages = PackWords({firstPages_[0], firstPages_[1], pageCounts_[0], pageCounts_[1]});
    if (isNew_) {
      // The numbers 14, 22 and 93 are the counts of the 16-bit numbers, 32-bit numbers and table
      // places that follow them, so they must match the padded sizes of 28 and 88 bytes and the
      // number of places.
      header += Padded(PackWords({14}) + (doc_.isFromLibreOffice ? "Caolan80" : ""), 30) + PackWords({22}) +
                Padded(PackLongs({std::ssize(stream_), 0, 0}) + lengths, 88) + PackWords({93}) + places;
    } else if (version_ == kWord6) {
      header = Padded(Padded(Padded(header, 0x34) + lengths, 0x58) + places.substr(0, 38 * 8), 0x18A);
      header += pages + places.substr(38 * 8);
    } else {
      // The header of Word 2.0 has room for 35 tables. Those with higher numbers, such as endnotes
      // and text boxes, are in the file, but nothing points to them.
      header = Padded(Padded(Padded(header, 0x34) + lengths, 0x58) + places.substr(0, 35 * 6), 0x13E) + pages;
    }
    // Replaces as many bytes as it inserts, so all the offsets computed before remain valid.
    stream_.replace(0, header.size(), header);
    if (version_ == kWord2) return stream_;

    ole::StorageTree file;
    if (!doc_.objects.empty()) file.children.push_back({.name = u"ObjectPool", .children = doc_.objects});
    file.SetStream("WordDocument", std::move(stream_));
    if (isNew_) file.SetStream("1Table", std::move(table));
    if (isNew_ && !doc_.data.empty()) file.SetStream("Data", doc_.data);
    return ole::WriteCompoundFile(file).value();
  }

  static constexpr size_t kSeparators = 2;
  // Separates the numbers of shapes in headers from those in the main text, which must have fewer
  // than 100.
  static constexpr int64_t kFirstHeaderShape = 100;
  const DocumentBuilder& doc_;
  const Version version_;
  const bool isNew_;
  std::u16string text_;
  size_t start_ = 0;  // start of the current subdocument
  std::vector<int64_t> lengths_, firstPages_, pageCounts_;
  std::vector<Run> characters_, paragraphs_;
  std::vector<size_t> sectionStarts_{0};
  Positions footnotes_, endnotes_, comments_, shapes_, headerShapes_, bookmarks_, fields_;
  std::vector<Piece> pieces_;  // in the order in which they are stored
  std::map<uint32_t, std::string> tables_;
  std::string stream_;
  size_t textStart_ = 0, textEnd_ = 0;
};

}  // namespace

std::string PackBytes(std::initializer_list<int64_t> values) {
  return Little<uint8_t>(values);
}
std::string PackWords(std::initializer_list<int64_t> values) {
  return Little<uint16_t>(values);
}
std::string PackLongs(std::initializer_list<int64_t> values) {
  return Little<uint32_t>(values);
}
std::string MakeWideText(std::u16string_view text) {
  std::string bytes;
  for (const char16_t unit : text) bytes += PackWords({unit});
  return bytes;
}

std::string MakeModifier(uint16_t code, int64_t operand) {
  // The upper three bits of a code determine the size of its operand: 0x0835 >> 13 is 0 and means
  // one byte, 0x840F >> 13 is 4 and means two. The size at 6 is 0, because such operands have a
  // variable length and need the other overload.
  constexpr size_t kSizes[] = {1, 1, 2, 4, 2, 2, 0, 3};
  return PackWords({code}) + PackLongs({operand}).substr(0, kSizes[code >> 13]);
}
std::string MakeModifier(uint16_t code, const std::string& operand) {
  // The code 0xD608 has a 16-bit count that is one higher than the size of the operand. Other
  // codes of variable length have an 8-bit count.
  return PackWords({code}) + (code == 0xD608    ? Counted16(operand, 1)
                              : code >> 13 == 6 ? Counted8(operand)
                                                : operand);
}

// For Word 2.0, this and the next two functions return bits instead of a code with an operand.
// Joining two such results therefore doesn't combine the formats.
std::string MakeBoldModifier(Version version) {
  return version == kWord97  ? MakeModifier(0x0835, 1)
         : version == kWord6 ? PackBytes({85, 1})
                             : PackWords({1});
}
std::string MakeDeletedModifier(Version version) {
  return version == kWord97  ? MakeModifier(0x0800, 1)
         : version == kWord6 ? PackBytes({65, 1})
                             : PackWords({4});
}
std::string MakeInsertedModifier(Version version) {
  return version == kWord97  ? MakeModifier(0x0801, 1)
         : version == kWord6 ? PackBytes({66, 1})
                             : PackWords({0x100});
}
std::string MakeInTableModifier(Version version) {
  return version == kWord97 ? MakeModifier(0x2416, 1) : PackBytes({24, 1});
}

Span MakeRowEnd(Version version, const std::vector<int>& edges, const std::vector<int>& cells,
                const std::string& extraModifiers) {
  // n cells have n + 1 edges, so `edges` must not be empty. `cells` can be shorter, as the count
  // depends only on the edges.
  std::string row = PackBytes({std::ssize(edges) - 1});
  for (const int edge : edges) row += PackWords({edge});
  for (const int cell : cells) row += Padded(PackWords({cell}), version == kWord97 ? 20 : 10);
  const std::string own = version == kWord97
                              ? MakeModifier(0x2417, 1) + MakeModifier(0xD608, row)
                              : PackBytes({25, 1, version == kWord6 ? 190 : 154}) + Counted16(row, 1);
  return {.text = u"\a", .pap = MakeInTableModifier(version) + own + extraModifiers};
}

std::string DocumentBuilder::BuildFile() const {
  // A Writer collects its state during a single call, so each file needs a new one.
  return Writer(*this).Write();
}

}  // namespace word::test
