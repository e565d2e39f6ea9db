#include "controls/document/clipboard/unicode_conversion.h"

#include <set>
#include <utility>

#include "platform/code_page.h"

namespace document {
namespace {

constexpr char32_t kDelete = 127;
constexpr char32_t kNoBreakSpace = 160;

const desk::FontCharacterSet& GetCharacterSet(const CharLook& look) {
  return desk::Font_CharacterSet(look.font.GetSpec());
}

// Replaces the character with similar ones from Windows-1252, and appends these to `out`. Returns false if
// there are none, or if the character set doesn't contain them either.
bool AppendNearestForm(char32_t code, const desk::FontCharacterSet& set, std::string& out) {
  std::string form;
  if (!platform::AppendTransliterated(code, &form, out.empty() ? '\0' : out.back())) return false;
  return std::ranges::all_of(form, [&](char near) {
    const std::optional<char> byte = EncodeCharacter(platform::ToUnicode(static_cast<uint8_t>(near)), set);
    if (byte) out += *byte;
    return byte.has_value();
  });
}

// Returns whether this is a letter with an accent that Windows-1252 doesn't contain, such as "Ł", or an
// accent that couldn't be combined with its letter.
bool HasRareAccent(char32_t code) {
  return (code >= 0x100 && code < 0x250) || (code >= 0x300 && code < 0x370) ||
         (code >= 0x1E00 && code < 0x1F00);
}

// Windows-1252 lacks most superscripts, and plain text has no formats. If such a character follows a letter
// or digit, the exponent is therefore written as in formulas: 10^6 or x^(n+1). Otherwise, 10⁶ would become
// 106.
class Exponents {
 public:
  // Adds the next character. `out` doesn't contain it yet. `isMissing` says whether the character set lacks
  // it.
  void Add(char32_t code, bool isMissing, std::string& out) {
    constexpr std::u32string_view kRaised = U"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻ⁿ";
    const size_t index = kRaised.find(code);
    if (index == kRaised.npos) return End(out);
    if (exponent_.empty()) start_ = out.size();
    exponent_ += "0123456789+-n"[index];
    isMissing_ |= isMissing;
  }
  void End(std::string& out) {
    const std::string exponent = std::exchange(exponent_, {});
    if (!std::exchange(isMissing_, false) || start_ == 0 || !platform::IsAlphanumeric(out[start_ - 1]))
      return;
    const bool isNumber = exponent.find_first_not_of("0123456789", 1) == exponent.npos;
    out.replace(start_, out.npos, isNumber ? '^' + exponent : "^(" + exponent + ')');
  }

 private:
  std::string exponent_;  // the current exponent, in ordinary characters
  size_t start_ = 0;      // its position in the text
  bool isMissing_ = false;
};

void AppendCharacters(std::string_view text, const desk::FontCharacterSet& set, std::string& out) {
  for (const char c : text) {
    const char32_t code = c == kTab         ? U'\t'
                          : c == kLineBreak ? U'\n'
                          : c == kHardSpace ? kNoBreakSpace
                                            : set.codes[static_cast<uint8_t>(c)];
    if (code != 0) platform::AppendUtf8(code, &out);
  }
}

// Replaces breaks and tabs in the text from `start` on with spaces.
void JoinLines(size_t start, std::string& out) {
  std::string text;
  bool needsSpace = false;
  for (const char c : std::string_view(out).substr(start)) {
    if (c == '\n' || c == '\t') {
      needsSpace = !text.empty();
    } else {
      if (std::exchange(needsSpace, false)) text += ' ';
      text += c;
    }
  }
  out.replace(start, out.npos, text);
}

// Ends a cell whose text begins at `start` in `out`. Each row must remain a single line, so that the columns
// can be told apart. A table with one column keeps its lines, because it is usually a box around text such as
// an address or a code example. Positions that merged cells cover become empty cells.
void EndCell(const Table& table, size_t index, size_t start, std::string& out) {
  if (table.Columns() > 1) JoinLines(start, out);
  const TextPieceList<Cell>& cells = table.Cells();
  const uint32_t column = cells[index].column;
  if (!table.EndsRow(index)) {
    out.append(cells[index + 1].column - column, '\t');
    return;
  }
  out.append(table.Columns() - column, '\t') += '\n';
  if (index + 1 < cells.size()) out.append(cells[index + 1].column, '\t');
}

// Appends the line ends or tabs between two selected cells, so that each row is a line. Positions that merged
// cells cover become empty cells.
void SeparateCells(const CellRange& selected, const Cell& previous, const Cell& cell, std::string& out) {
  out.append(cell.row - previous.row, '\n');
  out.append(cell.column - (cell.row > previous.row ? selected.column : previous.column), '\t');
}

}  // namespace

std::string MarkHardSpaces(DocumentViewModel& view, std::string text) {
  const RecordLayout& layout = view.Records().GetLayout(view.GetSelection().start.record);
  if (HasHardSpace(layout.GetCharLook(view.GetReportedLocation())))
    std::ranges::replace(text, static_cast<char>(kNoBreakSpace), kHardSpace);
  return text;
}

std::optional<char> EncodeCharacter(char32_t code, const desk::FontCharacterSet& characterSet) {
  if (code < ' ' || code == kDelete) return std::nullopt;
  if (code == kNoBreakSpace) return characterSet.codes[code] == code ? kHardSpace : ' ';
  if (code < characterSet.codes.size() && characterSet.codes[code] == code) return static_cast<char>(code);
  if (const auto found = std::ranges::find(characterSet.codes, code); found != characterSet.codes.end())
    return static_cast<char>(found - characterSet.codes.begin());
  return characterSet.isSymbol && code < kDelete ? std::optional(static_cast<char>(code)) : std::nullopt;
}

EncodedText EncodeUtf8(std::string_view utf8, const desk::FontCharacterSet& characterSet) {
  EncodedText encoded;
  encoded.text.reserve(utf8.size());
  Exponents exponents;
  for (char32_t before = 0; !utf8.empty();) {
    const char32_t code = platform::ReadUtf8Character(utf8).value_or(platform::kReplacementCharacter);
    const std::optional<char> byte = EncodeCharacter(code, characterSet);
    exponents.Add(code, !byte && !characterSet.isSymbol, encoded.text);
    if (code == '\t') {
      encoded.text += kTab;
    } else if (code == '\r' || code == '\n') {
      if (code != '\n' || before != '\r') encoded.text += kLineBreak;
    } else if (byte) {
      encoded.text += *byte;
    } else if (code > kDelete) {
      encoded.missingCount += !AppendNearestForm(code, characterSet, encoded.text);
      encoded.hasAccents &= !HasRareAccent(code);
    }
    before = code;
  }
  exponents.End(encoded.text);
  return encoded;
}

TextWithFont EncodeForCaret(DocumentViewModel& view, std::string_view utf8) {
  const RecordLayout& layout = view.Records().GetLayout(view.GetSelection().start.record);
  TextLocation caret = view.GetReportedLocation();
  // Letters that replace selected symbols get the font of the text before or after the selection.
  std::optional<Run> letters;
  if (const Selection& selection = view.GetSelection(); !selection.IsEmpty()) {
    for (const Position end : {selection.start, selection.end})
      if (!letters) letters = ReplaceSymbolFont(view.Records(), view.GetTypesetter(), end, *caret.run);
  }
  if (letters) caret.run = &*letters;
  const CharLook look = layout.GetCharLook(caret);
  const desk::FontCharacterSet& current = GetCharacterSet(look);
  TextWithFont best{EncodeUtf8(utf8, current), std::nullopt};
  if (letters) {
    best.newFormat = look.format;
    best.newFormat->mask = TAVCHAR_FONT;
  }
  if (current.isSymbol) return best;

  const auto rateLoss = [](const EncodedText& encoded) {
    return std::pair(encoded.missingCount, !encoded.hasAccents);
  };
  std::set<uint8_t> tried = {look.format.charSet, desk::kSymbolSet};
  const auto tryCharacterSet = [&](uint8_t number) {
    if (rateLoss(best.encoded) == std::pair(size_t{0}, false) || !tried.insert(number).second) return;
    desk::FontSpec spec = look.font.GetSpec();
    spec.characterSet = number;
    EncodedText encoded = EncodeUtf8(utf8, desk::Font_CharacterSet(spec));
    if (rateLoss(encoded) >= rateLoss(best.encoded)) return;
    best = {std::move(encoded), look.format};
    best.newFormat->mask = TAVCHAR_FONT;
    best.newFormat->charSet = number;
  };
  tryCharacterSet(desk::kAnsiSet);
  for (const Run& run : caret.paragraph->runs) {
    TextLocation other = caret;
    other.run = &run;
    tryCharacterSet(layout.GetCharLook(other).format.charSet);
  }
  return best;
}

void AppendPlainText(Typesetter& typesetter, const Record& record, const SelectedPart& part,
                     std::string& out) {
  size_t cellStart = 0;  // start of the current cell in `out`
  const Cell* previousCell = nullptr;
  record.ForEachRun(part.from, part.to, [&](const TextLocation& place) {
    const bool isWholeTable =
        place.table && !part.cells && part.from <= place.blockStart && place.TableEnd() <= part.to;
    if (part.cells && !part.cells->Contains(*place.cell)) return true;
    if (isWholeTable && place.offset == place.blockStart) out += '\n';
    if (place.cell && place.offset == place.cellStart) {
      if (previousCell && part.cells) SeparateCells(*part.cells, *previousCell, *place.cell, out);
      previousCell = place.cell;
      cellStart = out.size();
    }
    const uint32_t end = std::min(place.RunEnd(), part.to);
    const CharLook& look =
        typesetter.GetCharLook(typesetter.GetParaLook(record.level, *place.paragraph), *place.run);
    if (!look.isHidden)
      AppendCharacters(std::string_view(place.paragraph->text)
                           .substr(place.offset - place.paragraphStart, end - place.offset),
                       GetCharacterSet(look), out);
    if (end != place.ParagraphEnd()) return true;
    if (!place.cell || end != place.CellEnd()) {
      if (!look.isHidden) out += '\n';
    } else if (isWholeTable) {
      EndCell(*place.table, place.cellIndex, cellStart, out);
    } else {
      if (place.table->Columns() > 1) JoinLines(cellStart, out);
      if (end == part.to) out += '\n';
    }
    return true;
  });
}

}  // namespace document
