/*
 * Turns a stream of document codes into UTF-8 text. Write first applies a code's formats to the
 * innermost open text, then sends text through WriteText, which decodes it, and other codes
 * straight on. Codes of the main text reach WriteLine, which holds back the text of a table cell
 * until the cell ends. Popups and notes gather in their own level of texts_ and come back later as
 * bracketed text. Text finally writes at once or, with wrapping, holds back the current word so
 * that it can still move to the next line.
 */
#include "filters/text/plain/text_writer.h"

#include <utility>

#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/special_character_search.h"
#include "platform/code_page.h"

namespace plain {

using flt::FltOptGetInt;

namespace {

bool IsAscii(std::string_view text) {
  return flt::CountUntil(text, [](uint8_t byte) { return byte >= 0x80; }) == text.size();
}

// In UTF-8, the bytes after the first one of a character have the form 10xxxxxx. For é (C3 A9), C3
// gives true and A9 gives false.
bool BeginsLetter(char byte) {
  return (byte & 0xC0) != 0x80;
}

bool IsTableCode(TFCODE code) {
  return code >= TF_BEGIN_TABLE && code <= TF_COLBRK;
}

// Notes are written before these codes, so a note in a table cell stays in that cell.
// TF_CELLFORMAT is excluded because it doesn't end a cell.
bool EndsParagraph(TFCODE code) {
  return code == TF_RECORD_NEW || code == TF_END_PARA || code == TF_PAGE_BREAK ||
         (IsTableCode(code) && code != TF_CELLFORMAT);
}

std::string InBrackets(std::string text) {
  // If there are only blanks, `find_last_not_of` returns npos, and npos + 1 is 0, so everything is
  // erased and no empty brackets appear.
  text.erase(text.find_last_not_of(' ') + 1);
  return text.empty() ? text : " [" + text + ']';
}

// Replaces the breaks and tabs in a cell with spaces, because each row of a table must remain a single line.
std::string JoinLines(std::string_view text) {
  std::string line;
  // The space waits for more text, so breaks at both ends vanish and a run counts once:
  // "\na\n\tb\n" becomes "a b".
  bool needsSpace = false;
  for (const char character : text) {
    if (character == '\n' || character == '\v' || character == '\t') {
      needsSpace = !line.empty();
    } else {
      if (std::exchange(needsSpace, false)) line += ' ';
      line += character;
    }
  }
  return line;
}

}  // namespace

// Negative options become 0 before the conversion to size_t, which would make them huge.
// `paragraphEnd_` is built from `width_` and `lineEnd_`, so both must be declared before it. With
// wrapping, an empty line marks the end of a paragraph, because a single line end may come from
// wrapping.
ToASCII::ToASCII(const flt::FilterStartInfo& start)
    : FileWriter(start),
      width_(std::max(FltOptGetInt(start.options, "HardWrap", 0), 0)),
      tabSize_(std::max(FltOptGetInt(start.options, "TabSize", 5), 0)),
      lineEnd_(std::string(FltOptGetInt(start.options, "CR", 1) ? "\r" : "") +
               (FltOptGetInt(start.options, "LF", 1) ? "\n" : "")),
      paragraphEnd_(width_ ? lineEnd_ + lineEnd_ : lineEnd_) {}

int32_t ToASCII::BeginFile(const std::string&) {
  line_ = {};
  texts_ = {{}};
  table_.reset();
  return 0;
}

int32_t ToASCII::EndFile() {
  EndPopupText();
  WriteParagraphNotes();
  // With wrapping, the last word is still held back, since no blank or break has followed it.
  FlushWord();
  return 0;
}

void ToASCII::ApplyFormat(const flt::Code& code) {
  Level& text = texts_.back();
  const bool isFormat = code.code == TF_CHARFORMAT || code.code == TF_CHAR_ATTR_FLAGS;
  // TF_CHARFORMAT resets whatever its mask doesn't name, while TF_CHAR_ATTR_FLAGS leaves it
  // unchanged. The same holds for the font below.
  if (isFormat && code.DataAs<tagTAVCHARA>()->mask & TAVCHAR_HIDDEN)
    text.isHidden = code.DataAs<tagTAVCHARA>()->hidden;
  else if (code.code == TF_CHARFORMAT || code.code == TF_RECORD_NEW)
    text.isHidden = false;
  if (isFormat && code.DataAs<tagTAVCHARA>()->mask & TAVCHAR_FONT) {
    const auto& format = *code.DataAs<tagTAVCHARA>();
    // If `FindSymbolConverter` doesn't know a symbol font, the meaning of its characters is unknown. They are
    // then written as if they were ordinary text.
    text.characterSet = format.charSet == flt::kSymbolCharacterSet ? 0 : format.charSet;
    text.signs = platform::FindSymbolConverter(format.fontName);
  } else if (code.code == TF_CHARFORMAT || code.code == TF_RECORD_NEW) {
    text.characterSet = 0;
    text.signs = nullptr;
  }
}

int32_t ToASCII::WriteText(std::string_view text) {
  std::string letters;
  // The names are bound by position, so they must match the order and number of the members of
  // `Level`.
  auto& [aside, popup, notes, showsLink, isHidden, set, signs] = texts_.back();
  // This comes before the return, because hidden text must count too: false means that all text so
  // far was hidden.
  showsLink = showsLink.value_or(false) || !isHidden;
  if (isHidden) return 0;
  if (signs) {
    for (const uint8_t byte : text) {
      const char32_t sign = signs(byte);
      platform::AppendUtf8(sign ? sign : byte, &letters);
    }
    text = letters;
  } else if (!IsAscii(text)) {
    const uint32_t foreign = flt::FltForeignCodePage(set);
    for (const char32_t code : platform::Decode(text, foreign ? foreign : platform::kWindowsLatin))
      platform::AppendUtf8(code, &letters);
    text = letters;
  }
  // The code only points to the text, which may be in the local `letters`, so it must be used
  // before this method returns.
  const flt::Code code{TF_TEXT, text.data(), text.size()};
  return texts_.size() == 1 ? WriteLine(code) : WriteNoteText(code);
}

int32_t ToASCII::Write(const flt::Code& code) {
  ApplyFormat(code);
  // A popup whose link is still open is written before the new record, and before the notes, so
  // that it stays next to its link.
  if (texts_.size() == 1 && code.code == TF_RECORD_NEW) EndPopupText();
  if (EndsParagraph(code.code)) WriteParagraphNotes();
  switch (code.code) {
    case TF_TEXT:
      return WriteText(code.Text());
    case TF_POPUP_LINK:
    case TF_NOTE:
      texts_.emplace_back();
      return 0;
    case TF_START_LINK_TEXT:
    case TF_END_NOTE: {
      // Without an open popup or note, only the main text is left, and it must not be removed.
      if (texts_.size() == 1) return TFERR_REFUSED;
      WriteParagraphNotes();
      const std::string aside = std::move(texts_.back().noteText);
      texts_.pop_back();
      if (code.code == TF_END_NOTE) {
        // Notes add up until the paragraph ends: "a" and "b" become " [a] [b]".
        texts_.back().notes += InBrackets(aside);
      } else {
        texts_.back().popup = aside;
        // From here on, only the text of the link itself decides whether the popup is shown.
        texts_.back().showsLink.reset();
      }
      return 0;
    }
    case TF_END_LINK:
      EndPopupText();
      return 0;
    default:
      return texts_.size() == 1 ? WriteLine(code) : WriteNoteText(code);
  }
}

// Adds a code to the text of the innermost open popup or note. This text is a single line, so breaks become
// spaces.
int32_t ToASCII::WriteNoteText(const flt::Code& code) {
  std::string& aside = texts_.back().noteText;
  const bool isBreak = code.code == TF_RECORD_NEW ||
                       (code.code >= TF_END_PARA && code.code <= TF_HARD_SPACE) || IsTableCode(code.code);
  if (code.code != TF_TEXT && !isBreak) return TavFltWriteCode(code);
  if (code.code == TF_TEXT) {
    aside += code.Text();
  } else if (!aside.empty() && !aside.ends_with(' ')) {
    aside += ' ';
  }
  return 0;
}

void ToASCII::EndPopupText() {
  const std::string popup = std::exchange(texts_.back().popup, {});
  // A popup without any link text is written too, because nullopt differs from false. Only a link
  // that is entirely hidden drops its popup.
  if (texts_.back().showsLink != false) WriteToInnermostText(InBrackets(popup));
}

void ToASCII::WriteParagraphNotes() {
  WriteToInnermostText(std::exchange(texts_.back().notes, {}));
}

// Bypasses WriteText, because this text is already UTF-8 and must not be decoded a second time.
void ToASCII::WriteToInnermostText(std::string_view text) {
  if (text.empty()) return;
  const flt::Code code{TF_TEXT, text.data(), text.size()};
  if (texts_.size() == 1)
    WriteLine(code);
  else
    WriteNoteText(code);
}

int32_t ToASCII::WriteLine(const flt::Code& code) {
  // Taken before the update, so the first record of a file doesn't begin with an empty line. Later
  // records each end the line before them, even an empty one.
  const bool hadText = line_.hasText;
  line_.hasText |= code.code == TF_RECORD_NEW || flt::GetCodeInfo(code.code).classes & TFCLASS_IN_RECORD;
  if (IsTableCode(code.code)) return WriteTableCode(code);
  if (table_ && WriteCellCode(code)) return 0;
  switch (code.code) {
    case TF_TEXT:
      Text(code.Text());
      break;
    case TF_HARD_SPACE:
      Text(" ");
      break;
    case TF_TAB:
      WriteTab();
      break;
    case TF_RECORD_NEW:
    case TF_END_PARA:
      if (hadText || code.code == TF_END_PARA) EndLine(paragraphEnd_);
      break;
    case TF_END_LINE:
      EndLine(lineEnd_);
      break;
    case TF_PAGE_BREAK:
      EndLine("\f");
      break;
    default:
      return TavFltWriteCode(code);
  }
  return 0;
}

// Adds a code to the text of the current cell. Returns false for codes that don't belong to the text.
bool ToASCII::WriteCellCode(const flt::Code& code) {
  std::string& text = table_->text;
  switch (code.code) {
    case TF_TEXT:
    case TF_HARD_SPACE:
      // Only text opens a cell here; a break or tab between cells doesn't create one.
      OpenCell();
      text += code.code == TF_TEXT ? code.Text() : " ";
      return true;
    case TF_RECORD_NEW:
      // Word documents can contain new records inside tables.
      if (!text.empty()) text += '\n';
      return true;
    case TF_END_PARA:
    case TF_PAGE_BREAK:
      text += '\n';
      return true;
    case TF_END_LINE:
      text += '\v';
      return true;
    case TF_TAB:
      text += '\t';
      return true;
    default:
      return false;
  }
}

// Processes a code in a table. Some readers send codes for the beginning of rows and cells, some send codes
// for the breaks between them, and some send both.
int32_t ToASCII::WriteTableCode(const flt::Code& code) {
  if (code.code != TF_BEGIN_TABLE && !table_) return TFERR_REFUSED;
  switch (code.code) {
    case TF_BEGIN_TABLE:
      // The table begins on a new line if the current one isn't empty.
      table_.emplace().followsText = line_.column > 0;
      if (table_->followsText) EndLine(lineEnd_);
      break;
    case TF_END_TABLE:
      if (table_->isRowOpen) EndRow();
      table_.reset();
      break;
    case TF_BEGIN_ROW:
      // Does nothing after TF_ROWBRK, which has already closed the row, so readers that send both
      // codes don't get an additional row.
      if (table_->isRowOpen) EndRow();
      break;
    case TF_ROWBRK:
      EndRow();
      break;
    case TF_COLBRK:
      EndCell();
      break;
    default:
      if (code.code == TF_BEGIN_CELL && table_->isCellOpen) EndCell();
      OpenCell();
      if (code.number) table_->cell = flt::CellAttributes::Unpack(code.number);
  }
  return 0;
}

void ToASCII::OpenCell() {
  if (std::exchange(table_->isCellOpen, true)) return;
  // Before the first cell of a row, rows that are completely covered by merged cells from above
  // are skipped.
  if (!std::exchange(table_->isRowOpen, true))
    while (table_->columns.IsRowCovered()) table_->columns.EndRow();
  WriteTabsUpTo(table_->columns.FindNext());
}

void ToASCII::EndCell() {
  // Makes sure that an empty cell takes up a column too, as with two TF_COLBRK in succession.
  OpenCell();
  Text(JoinLines(std::exchange(table_->text, {})));
  table_->columns.AddCell(std::exchange(table_->cell, {}));
  table_->isCellOpen = false;
}

void ToASCII::EndRow() {
  OpenCell();
  // Must be determined before EndCell, which adds the cell to the columns and clears its
  // attributes. For a box, the text is taken out here, so EndCell only registers the cell.
  const bool isBox =
      table_->columns.FindNext() == 0 && table_->columns.GetWidth() <= 1 && table_->cell.extraColumns == 0;
  if (isBox) WriteBoxText(std::exchange(table_->text, {}));
  EndCell();
  // Fills columns at the end that merged cells cover: a row of 4 columns needs 3 tabs. EndCell has
  // just added a cell; with a count of 0, the subtraction would wrap around.
  WriteTabsUpTo(table_->columns.CountInRow() - 1);
  EndLine(isBox ? paragraphEnd_ : lineEnd_);
  table_->columns.EndRow();
  table_->isRowOpen = false;
  table_->tabs = 0;
}

// Writes the text of a cell with all its lines, in the same way as text outside tables.
void ToASCII::WriteBoxText(std::string_view text) {
  // The text before the table got a single line end, so wrapped output needs a second one to
  // separate the paragraphs. This applies only once for each table.
  if (std::exchange(table_->followsText, false) && width_) out_ << lineEnd_;
  while (!text.empty()) {
    const size_t length = std::min(text.find_first_of("\n\v\t"), text.size());
    Text(text.substr(0, length));
    if (length == text.size()) break;
    if (text[length] == '\t')
      WriteTab();
    else
      EndLine(text[length] == '\n' ? paragraphEnd_ : lineEnd_);
    text.remove_prefix(length + 1);
  }
}

// Writes tabs until the line reaches this column. Positions that are covered by merged cells become empty
// cells.
void ToASCII::WriteTabsUpTo(size_t column) {
  for (; table_->tabs < column; ++table_->tabs) WriteTab();
}

void ToASCII::Text(std::string_view text) {
  if (!width_) {
    out_ << text;
    // Counts bytes, which is enough here: without wrapping, it only matters whether the column is
    // above 0.
    line_.column += text.size();
    return;
  }
  while (!text.empty()) {
    size_t length = 1;
    while (length < text.size() && !BeginsLetter(text[length])) ++length;
    AddLetterWithWrapping(text.substr(0, length));
    text.remove_prefix(length);
  }
}

// The column counts written text, held blanks and the held word together. With a width of 5, "ab
// cde" reaches column 6 at "e"; "ab" is already written, the blank is dropped, and "cde" starts
// the next line at column 3.
void ToASCII::AddLetterWithWrapping(std::string_view letter) {
  if (letter != " ") {
    line_.word += letter;
    ++line_.letters;
  } else {
    if (!line_.word.empty()) FlushWord();
    ++line_.blanks;
  }
  if (++line_.column <= width_) return;
  line_.blanks = 0;
  if (line_.letters == line_.column) {  // a word wider than the line
    // With a width of 3, "abcd" writes "abc" and keeps "d" for the next line.
    out_ << std::string_view(line_.word).substr(0, line_.word.size() - letter.size());
    line_.word = letter;
    line_.letters = 1;
  }
  line_.column = line_.letters;
  out_ << lineEnd_;
}

void ToASCII::FlushWord() {
  out_ << std::string(std::exchange(line_.blanks, 0), ' ') + line_.word;
  line_.word.clear();
  line_.letters = 0;
}

void ToASCII::WriteTab() {
  FlushWord();
  out_ << "\t";
  // Each tab counts as a fixed width. This may exceed the limit, and then the next letter starts a
  // new line.
  line_.column += tabSize_;
}

void ToASCII::EndLine(std::string_view lineEnd) {
  FlushWord();
  out_ << lineEnd;
  line_.column = 0;
}

}  // namespace plain
