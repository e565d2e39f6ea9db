// Exports random documents with each filter, and reads them with its import filter and with an independent
// program.
#include <gmock/gmock.h>

#include <map>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/testing/filter_fixture.h"
#include "filters/wordperfect/testing/random_codes.h"
#include "filters/wordperfect/testing/sample_documents.h"
#include "filters/wordperfect/wp5/export_filter.h"
#include "filters/wordperfect/wp5/import_filter.h"
#include "filters/wordperfect/wp6/export_filter.h"
#include "filters/wordperfect/wp6/import_filter.h"
#include "platform/code_page.h"

namespace wp::test {
namespace {

using std::to_string;

// The appearance of a document, as text that doesn't depend on the codes that were used for it.
class Appearance {
 public:
  // With `kAsJudged`, paragraphs show their alignment but no measures or tabs, and raised or
  // lowered text shows size 0.
  enum Detail { kAll, kAsJudged };

  static std::string Of(std::string_view codes, Detail detail) {
    Appearance appearance(detail);
    flt::SendPrintedCodes(codes, {[](void* self, TFCODE code, const void* data, uintptr_t number) {
                                    return static_cast<Appearance*>(self)->Take({code, data, number}), 0;
                                  },
                                  &appearance});
    // The last paragraph may have no code after it that would end it. If it has one, this adds
    // nothing, because `hasWords` is false by then.
    appearance.EndParagraph();
    return appearance.shown_;
  }

  // Returns the appearance of a document from the output of the program wpd2raw.
  static std::string OfCalls(const std::string& calls, Detail detail) {
    Appearance appearance(detail);
    std::istringstream lines(calls);
    for (std::string line; std::getline(lines, line);)
      appearance.TakeCall(line.substr(line.find_first_not_of(' ')));
    return appearance.shown_;
  }

 private:
  // The state of the body or of one note. `look` is the format last written to `shown_`, and
  // `hasWords` tells whether the current paragraph has shown anything.
  struct Text {
    flt::CFltChar characters;
    flt::CFltPara paragraph;
    std::string look;
    bool hasWords = false;
  };
  explicit Appearance(Detail detail) : detail_(detail) {}

  void Take(const flt::Code& code) {
    switch (code.code) {
      case TF_TEXT:
        return isInMark_ ? void() : Show(code.Text());
      case TF_TAB:
        return Show("\t");
      case TF_CHARFORMAT:
        texts_.back().characters = *code.DataAs<tagTAVCHARA>();
        return;
      case TF_PARAFORMAT:
        texts_.back().paragraph = *code.DataAs<tagTAVPARA>();
        return;
      // A new record starts without formats: the character mask is cleared here, the paragraph
      // mask in `EndParagraph`, which still needs it for the paragraph that ends.
      case TF_RECORD_NEW:
        texts_.back().characters.mask = 0;
        return EndParagraph();
      case TF_BEGIN_CELL:
      case TF_CELLFORMAT:
        return BeginCell(flt::CellAttributes::Unpack(code.number));
      // A note arrives as TF_POPUP_LINK, its text, TF_START_LINK_TEXT, its mark and TF_END_LINK.
      // The note's text is shown in brackets, while the mark's text is left out.
      case TF_POPUP_LINK:
        return BeginNote();
      case TF_START_LINK_TEXT:
      case TF_END_LINK:
        isInMark_ = code.code == TF_START_LINK_TEXT;
        return isInMark_ ? EndNote() : void();
      // Codes without a case of their own end the paragraph but keep the character format. A row
      // is only remembered, so TF_BEGIN_TABLE and TF_BEGIN_ROW in succession give one `<row>`,
      // written with the next cell.
      default:
        EndParagraph();
        if (code.code == TF_BEGIN_TABLE || code.code == TF_BEGIN_ROW || code.code == TF_ROWBRK)
          isRowNew_ = true;
        if (code.code == TF_END_TABLE) shown_ += "</table>";
    }
  }

  void TakeCall(const std::string& call) {
    const auto has = [&](const char* part) { return call.find(part) != call.npos; };
    const auto after = [&](std::string_view name) { return call.substr(call.find(name) + name.size()); };
    Text& text = texts_.back();
    // The last character is the call's closing bracket: `insertText(text: One)` shows `One`.
    if (call.starts_with("insertText"))
      Show(platform::FromUtf8(after("text: ").substr(0, after("text: ").size() - 1)));
    if (call.starts_with("insertSpace")) Show(" ");
    if (call.starts_with("insertTab")) Show("\t");
    if (call.starts_with("openParagraph"))
      text.paragraph.setAlign(has("align: center")    ? 1
                              : has("align: end")     ? 2
                              : has("align: justify") ? 3
                                                      : 0);
    if (call.starts_with("closeParagraph")) EndParagraph();
    if (call.starts_with("openSpan")) {
      text.characters.setBold(has("weight: bold"));
      text.characters.setItalic(has("style: italic"));
      text.characters.setUnderline(has("underline"));
      text.characters.setStrikeout(has("line-through"));
      text.characters.setOffset(has("position: super") ? -1 : has("position: sub"));
      text.characters.setPoints(std::stoi(after("font-size: ")) * 20);
      // Moves red from the highest of three bytes to the lowest: #FF8000 is read as 0xFF8000,
      // swapped to 0x0080FF00 and shifted to 0x0080FF.
      text.characters.setFgColorRaw(__builtin_bswap32(std::stoi(after("fo:color: #"), nullptr, 16)) >> 8);
    }
    if (call.starts_with("openTableRow")) isRowNew_ = true;
    // The calls count all rows and columns of a cell, but `CellAttributes` the additional ones, so
    // 1 and 1 become 0 and 0.
    if (call.starts_with("openTableCell"))
      BeginCell({0, static_cast<uint8_t>(std::stoi(after("rows-spanned: ")) - 1),
                 static_cast<uint8_t>(std::stoi(after("columns-spanned: ")) - 1)});
    // The bracket keeps closeTableRow and closeTableCell from matching.
    if (call.starts_with("closeTable(")) shown_ += "</table>";
    if (call.starts_with("openFootnote")) BeginNote();
    if (call.starts_with("closeFootnote")) EndNote();
  }

  void Show(std::string_view words) {
    Text& text = texts_.back();
    const flt::CFltChar format = MakeFullCharacterFormat(&text.characters);
    // Each program reduces the size of superscripts and subscripts differently, so their size isn't compared.
    const std::string look = "{" + to_string(GetAttributeBits(format)) + " " +
                             to_string(ToPlainColor(format.textColor)) + " " +
                             to_string(format.offset && detail_ == kAsJudged ? 0 : format.fontSize) + "}";
    // Writes the look only when it changes, so it doesn't matter into how many runs or format
    // codes the same text is divided.
    if (std::exchange(text.look, look) != look) shown_ += look;
    shown_ += words;
    text.hasWords = true;
  }

  void EndParagraph() {
    Text& text = texts_.back();
    const flt::CFltPara format = MakeFullParagraphFormat(&text.paragraph);
    // Cleared before the return below, so that the format of an empty paragraph doesn't pass to
    // the next one.
    text.paragraph.mask = 0;
    if (!std::exchange(text.hasWords, false)) return;
    shown_ += " | " + to_string(format.alignment);
    if (detail_ == kAll) {
      for (const int32_t measure : {format.lineSpacing, format.leftIndent, format.rightIndent})
        shown_ += " " + to_string(measure);
      // More than 30 tabs are taken as the default set and not listed.
      const bool hasDefaultTabs = format.tabCount > 30;
      for (uint32_t i = 0; i < format.tabCount && !hasDefaultTabs; ++i)
        shown_ += " " + to_string(format.tabs[i].position) + "/" + to_string(format.tabs[i].kind);
    }
    shown_ += "\n";
  }

  void BeginCell(flt::CellAttributes spans) {
    EndParagraph();
    shown_ += (std::exchange(isRowNew_, false) ? "<row><" : "<") + to_string(spans.extraColumns) + "," +
              to_string(spans.extraRows) + ">";
  }
  // The note gets a `Text` of its own, so the paragraph around it continues with its formats, look
  // and `hasWords` unchanged after `EndNote`.
  void BeginNote() {
    shown_ += "[";
    texts_.emplace_back();
  }
  void EndNote() {
    EndParagraph();
    texts_.pop_back();
    shown_ += "]";
  }

  const Detail detail_;
  // One element, since a `Text` can't be made from 1 and the size constructor is chosen. It stands
  // for the body and stays, so `back()` is valid as long as each `EndNote` follows a `BeginNote`.
  std::vector<Text> texts_{1};
  std::string shown_;
  bool isInMark_ = false, isRowNew_ = false;
};

// Gives the tests their filters. Another version needs such a struct and an entry in `Versions`.
struct Version5 {
  using Reader = v5::Fr5xFilter;
  using Writer = v5::WP5xToFilter;
};
struct Version6 {
  using Reader = v6::WP6xFromFilter;
  using Writer = v6::WP6xToFilter;
};

// Contains every kind of content that a reader processes.
constexpr char kRichCodes[] =
    "TITLE('Brief') DEFINE_LEVEL_STYLE('Chapter', {char={bold=1 font='Arial'} para={alignment=1}}) "
    "DEFINE_CHAR_STYLE('Latin', {char={italic=1}}) "
    "DEFINE_BRIXA_OBJECT('Seal', {file='seal.wpg'}) HEADER 'head' GENERATE(-, 1) GENERATE(-, 2) END_HEADER "
    "FOOTER 'foot' END_FOOTER "
    "RECORD_NEW('Chapter') JUMPDEST('Top') 'One' RECORD_NEW PARAFORMAT({leftBorder={width=24}}) "
    "CHAR_STYLE('Latin') 'ibid' END_CHAR_STYLE('Latin') "
    "NOTE 'remark' END_NOTE JUMP_LINK({destination='Top'}) 'up' END_LINK BRIXA_OBJECT('Seal') ";

template <typename Version>
class RoundTripTest : public flt::FilterFixture {
 protected:
  std::string Export(std::string_view codes) { return Write<typename Version::Writer>(codes); }
  std::string Import(std::string_view bytes) { return Read<typename Version::Reader>(bytes); }
  // Reads the file `output`, so the document to judge must be the one exported last. The result
  // replaces the previous `judged`.
  std::string Judge(const std::string& program) {
    EXPECT_EQ(system((program + " output > judged").c_str()), 0) << "package libwpd-tools";
    return Get("judged");
  }
  // With LONG_RUN set, 60 rounds become 12000.
  static uint32_t Rounds(uint32_t usual) { return getenv("LONG_RUN") ? 200 * usual : usual; }
};
using Versions = testing::Types<Version5, Version6>;
TYPED_TEST_SUITE(RoundTripTest, Versions);

TYPED_TEST(RoundTripTest, ReaderRestoresWhatWasWritten) {
  for (uint32_t seed = 0; seed < this->Rounds(60); ++seed) {
    const std::string codes = RandomCodes(seed).MakeDocument();
    const std::string back = this->Import(this->Export(codes));
    ASSERT_EQ(Appearance::Of(back, Appearance::kAll), Appearance::Of(codes, Appearance::kAll))
        << "seed " << seed << ": " << codes;
    // The second trip checks that the codes from the reader are themselves good input for the
    // writer. It compares only the text.
    ASSERT_EQ(flt::ExtractText(this->Import(this->Export(back))), flt::ExtractText(back))
        << "seed " << seed << ": " << codes;
  }
  EXPECT_THAT(this->TakeLog(), testing::ElementsAre());
}

TYPED_TEST(RoundTripTest, PreservesEveryCharacter) {
  std::string text;
  // Escapes all 222 bytes, so that the quote and the backslash, as \x27 and \x5C, don't end or
  // alter the string.
  for (int byte = ' '; byte <= 0xFF; ++byte)
    if (byte != 0xA0 && byte != 0xAD) text += common::FormatPrintf("\\x%02X", {byte});
  const std::string codes = "RECORD_NEW '" + text + "'";
  EXPECT_EQ(Appearance::Of(this->Import(this->Export(codes)), Appearance::kAll),
            Appearance::Of(codes, Appearance::kAll));
}

TYPED_TEST(RoundTripTest, OtherProgramShowsTheSame) {
  for (uint32_t seed = 0; seed < this->Rounds(10); ++seed) {
    const std::string codes = RandomCodes(seed).MakeDocument();
    this->Export(codes);
    ASSERT_EQ(Appearance::OfCalls(this->Judge("wpd2raw"), Appearance::kAsJudged),
              Appearance::Of(codes, Appearance::kAsJudged))
        << "seed " << seed << ": " << codes;
  }
  // Bytes mean letters only together with their character set: \xCF\xF0\xE2 in set 204 has to
  // arrive as Прв, \xC1\xDD in set 161 as Αέ.
  this->Export(
      "RECORD_NEW CHARFORMAT({font='Arial' charSet=204}) '\\xCF\\xF0\\xE2' "
      "CHARFORMAT({font='Arial' charSet=161}) '\\xC1\\xDD'");
  EXPECT_THAT(this->Judge("wpd2text"), testing::HasSubstr("ПрвΑέ"));
  // Has to exist before the export, because `kRichCodes` refers to it by name.
  this->WriteTestFile("seal.wpg", MakePicture());
  this->Export(kRichCodes);
  const std::string calls = this->Judge("wpd2raw");
  for (const char* part : {"openHeader", "text: head", "openFooter", "text: foot", "text: One", "text: ibid",
                           "text: up", "insertBinaryObject"})
    EXPECT_THAT(calls, testing::HasSubstr(part));
  if (std::is_same_v<TypeParam, Version6>) {
    EXPECT_THAT(calls, testing::ContainsRegex("openComment.*text: remark.*closeComment"));
  }
  EXPECT_THAT(this->Judge("wpd2text"), testing::HasSubstr("One\nibid"));
}

TYPED_TEST(RoundTripTest, BalancesCodesOfDamagedDocuments) {
  this->WriteTestFile("seal.wpg", MakePicture());
  const std::string whole = this->Export(kRichCodes + RandomCodes(5).MakeDocument());
  std::map<TFCODE, int> counts;
  this->printer_.hiddenCodes.insert({TF_CHARFORMAT, TF_PARAFORMAT, TF_BEGIN_CELL});
  this->printer_.getResult = [&](const flt::Code& code) { return ++counts[code.code], 0; };
  std::mt19937 random(1);
  for (uint32_t round = 0; round < this->Rounds(150); ++round) {
    // Every third round cuts the file to between 1 byte and its full size; the others keep it
    // whole. Up to 19 bytes are then overwritten: round 9 cuts and changes 9, round 7 only changes
    // 7, round 20 changes nothing. At least 1 byte must remain, or the modulo below would divide
    // by zero.
    std::string bytes = whole.substr(0, round % 3 ? whole.size() : 1 + random() % whole.size());
    for (int changes = round % 20; changes > 0; --changes)
      bytes[random() % bytes.size()] = static_cast<char>(random());
    counts.clear();
    this->Import(bytes);
    // The numbers must match whatever the damage, even if the import ends early. A code that never
    // came counts as 0. The order isn't checked.
    for (const auto& [begin, end] : {std::pair{TF_DISABLE, TF_ENABLE},
                                     {TF_BEGIN_TABLE, TF_END_TABLE},
                                     {TF_POPUP_LINK, TF_START_LINK_TEXT},
                                     {TF_NOTE, TF_END_NOTE},
                                     {TF_HEADER, TF_END_HEADER}})
      ASSERT_EQ(counts[begin], counts[end]) << "round " << round << ", code " << begin;
  }
}

}  // namespace
}  // namespace wp::test
