/*
 * Turns lines of delimited text into table codes, either for a whole file or for the text in an
 * extension code. Splitter does the work for both: it collects characters, sends a cell code at a
 * delimiter and calls nextLine_ when something follows a line break. FromTableText runs it over
 * the file twice, first with a sink that only counts, then with the real output, so that both
 * passes divide the text alike. TableTextChain handles one code at a time and sends only rows and
 * cells.
 */
#include "filters/text/plain/delimited_text.h"

#include <functional>
#include <utility>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/text/plain/text_file_decoder.h"
#include "filters/text/text.enu.h"
#include "platform/code_page.h"

namespace plain {
namespace {

class Splitter {
 public:
  // `nextLine` is called before the first character of a new line, with the number of preceding line breaks.
  // The function can send the codes that begin a row.
  Splitter(const Delimiter& delimiter, const flt::CodeSink& next, TFCODE nextCell,
           std::function<void(uint32_t)> nextLine, tagFLTPOSINFO& position)
      : delimiter_(delimiter),
        next_(next),
        sender_(next),
        nextCell_(nextCell),
        nextLine_(std::move(nextLine)),
        position_(position) {}

  void Take(const CharacterRun& letters) {
    characterSet_ = letters.characterSet;
    // before_ is kept between runs, so "\r\n" counts as one break even if its two characters come
    // in different runs.
    for (const char character : letters.bytes) Take(character, std::exchange(before_, character));
    Flush();
  }
  void EndCell() {
    Flush();
    sender_.ReturnToDefaultFont();
  }

 private:
  enum Skipping { kNothing, kBlanks, kDelimitersAndBlanks };

  void Take(char character, char before) {
    ++position_.column;
    if (character == delimiter_.character && skipping_ == kDelimitersAndBlanks) return;
    // If repeated delimiters are merged, "a,,b" gives two cells but "a, ,b" gives three: the blank
    // changes the state to kBlanks, after which a comma counts again. Blanks after a delimiter are
    // dropped, but those at the start of a line aren't skipped.
    skipping_ = character == ' ' && skipping_ != kNothing ? kBlanks : kNothing;
    if (skipping_ == kBlanks) return;
    blanks_ = character == ' ' ? blanks_ + 1 : 0;
    if (character == '\r' || character == '\n') {
      const bool endsLine = character == '\r' || before != '\r';
      lineEnds_ += endsLine;
      position_.line += endsLine;
      position_.column = 0;
      return;
    }
    // Breaks are only counted until another character follows, so those at the end of the text
    // don't begin an empty row.
    if (lineEnds_) {
      EndCell();
      nextLine_(std::exchange(lineEnds_, 0));
    }
    // With a minCount of 2, a single blank stays text, the second one in a row ends the cell, and
    // further ones are skipped. This test comes before the one for tabs, so that a tab can be the
    // delimiter.
    if (character == delimiter_.character && characterSet_ != flt::kSymbolCharacterSet &&
        (character != ' ' || blanks_ >= delimiter_.minCount)) {
      EndCell();
      flt::Check(next_(nextCell_));
      skipping_ = delimiter_.mergesRepeated ? kDelimitersAndBlanks : kBlanks;
    } else if (character == '\t') {
      Flush();
      flt::Check(next_(TF_TAB));
    } else if (character == kOldSectionSign || static_cast<uint8_t>(character) >= ' ') {
      text_ += character == kOldSectionSign ? kSectionSign : character;
    }
  }
  void Flush() {
    sender_.SendText({characterSet_, text_});
    text_.clear();
  }

  const Delimiter& delimiter_;
  const flt::CodeSink& next_;
  TextSender sender_;
  const TFCODE nextCell_;
  const std::function<void(uint32_t)> nextLine_;
  tagFLTPOSINFO& position_;

  std::string text_;
  uint8_t characterSet_ = 0;  // character set of `text_`
  char before_ = 0;
  size_t blanks_ = 0;
  uint32_t lineEnds_ = 0;
  Skipping skipping_ = kNothing;
};

// `count` is a divisor and must not be 0. Three columns get a width of -3333 each.
tagTAVTABLE EvenColumns(uint32_t count) {
  constexpr int32_t kWhole = 10'000;
  auto format = flt::NewRecord<tagTAVTABLE>();
  format.mask = TAVTABLE_COLUMNS;
  format.columnCount = std::min<uint32_t>(count, TAVTABLE_MAX_COLUMNS);
  std::fill_n(format.columnWidths, format.columnCount, -kWhole / static_cast<int32_t>(format.columnCount));
  return format;
}

}  // namespace

// The value of an option can't begin with a blank, so "s" and "b" represent blanks.
Delimiter::Delimiter(const tagFLTOPTREAD* options)
    : mergesRepeated(flt::FltOptGetInt(options, "MultiAsOne", 0)) {
  const std::string value = flt::FltOptGetStr(options, "Delimiter");
  if (value.empty()) return;
  character = value[0] == 's' || value[0] == 'b' ? ' ' : value[0];
  // "ss" therefore means at least two blanks in a row. For other delimiters the length has no
  // effect.
  minCount = value.size();
}

std::vector<FromTableText::Size> FromTableText::MeasureTables(uikit::IZRStream& stream) {
  struct Counter {
    std::vector<Size> tables{1};
    uint32_t cells = 1;  // cells in the current row
  } counter;
  const auto nextCell = [](void* context, TFCODE code, const void*, uintptr_t) {
    auto& [tables, cells] = *static_cast<Counter*>(context);
    if (code == TF_COLBRK) tables.back().columns = std::max(tables.back().columns, ++cells);
    return 0;
  };
  const auto nextLine = [&](uint32_t lineEnds) {
    counter.cells = 1;
    if (lineEnds == 1)
      ++counter.tables.back().rows;
    else
      counter.tables.emplace_back();
  };
  const flt::CodeSink sink{nextCell, &counter};
  tagFLTPOSINFO position;
  Splitter splitter(delimiter_, sink, TF_COLBRK, nextLine, position);
  TextFileDecoder input(*this, stream);
  for (CharacterRun letters; !(letters = input.Next()).bytes.empty();) splitter.Take(letters);
  // ParseStream reads the same stream again with a new decoder and needs it at the beginning.
  if (stream.Seek(0, uikit::kSeekStart) != 0) flt::Fail(TFERR_FILE);
  return std::move(counter.tables);
}

int32_t FromTableText::ParseStream(uikit::IZRStream& stream) {
  position_ = {.kind = FLTPOS_LINE, .line = 1};
  const std::vector<Size> sizes = MeasureTables(stream);
  size_t tables = 0;
  uint32_t rows = 1;  // rows in the current table
  TextFileDecoder input(*this, stream);
  const auto beginTable = [&] {
    WriteRecordNew(nullptr);
    SendStatus(input.GetPercent());
    // The file may have grown since its tables were measured, so that there are more tables than sizes.
    const Size size = tables < sizes.size() ? sizes[tables] : Size{};
    const tagTAVTABLE format = EvenColumns(size.columns);
    // Only a table that has to be split gets a format, so that its parts have the same column
    // widths.
    Send(TF_BEGIN_TABLE, size.rows > kMaxRows ? &format : nullptr, FLTTABLE_AUTOMATIC);
    rows = 1;
  };
  const auto nextLine = [&](uint32_t lineEnds) {
    // Row kMaxRows + 1 becomes the first row of a new table. `tables` doesn't change then, so the
    // new part uses the size measured for the whole.
    if (lineEnds == 1 && ++rows <= kMaxRows) return void(Send(TF_ROWBRK));
    Send(TF_END_TABLE);
    if (lineEnds > 1) ++tables;
    beginTable();
  };
  beginTable();
  Splitter splitter(delimiter_, Next(), TF_COLBRK, nextLine, position_);
  for (CharacterRun letters; !(letters = input.Next()).bytes.empty(); SendStatus(input.GetPercent())) {
    // The table that beginTable opened is ended before the error is returned.
    if (letters.bytes.find('\0') != std::string_view::npos) {
      FltLogMessage(msg::kNotText);
      Send(TF_END_TABLE);
      return TFERR_FILE;
    }
    splitter.Take(letters);
  }
  input.LogReplacedCharacters();
  splitter.EndCell();
  Send(TF_END_TABLE);
  return 0;
}

int32_t FromTableText::GetPositionInfo(tagFLTPOSINFO* position) {
  *position = position_;
  return 0;
}

TableTextChain::TableTextChain(const flt::FilterStartInfo& start)
    : ChainFilter(start), delimiter_(start.options) {
  displayName_ = Tool()
                     ->tools.GetSubkey(FLTTYPE_CHAIN)
                     .GetSubkey(Name())
                     .Read("Name")
                     .value_or(GetString(msg::kTableText));
}

int32_t TableTextChain::WriteCode(const flt::Code& code) {
  if (code.code != TFX_EXTENSION ||
      !(platform::EqualNoCase(code.Name(), Name()) || platform::EqualNoCase(code.Name(), displayName_)))
    return next_(code);
  // The number of breaks is ignored, so an empty line doesn't begin a new table as it does in
  // FromTableText.
  const auto beginRow = [&](uint32_t = 0) {
    flt::Check(next_(TF_BEGIN_ROW));
    flt::Check(next_(TF_BEGIN_CELL));
  };
  // Blanks, tabs and line breaks at the beginning are removed, since they could begin empty cells
  // or rows. The cast keeps characters above 127, which are negative where char is signed.
  std::string_view text = code.SecondName();
  while (!text.empty() && static_cast<uint8_t>(text[0]) <= ' ') text.remove_prefix(1);
  beginRow();
  tagFLTPOSINFO position;
  Splitter(delimiter_, next_, TF_BEGIN_CELL, beginRow, position).Take({0, text});
  return 0;
}

}  // namespace plain
