/*
 * Converts the characters of a text file to codes for records. ParseStream() maps each byte with
 * `characters_` and passes it to ProcessCharacter(), which collects text but only counts line
 * ends. What these become is decided in ProcessLineEnds() when the next text or tab arrives, so
 * line ends at the end of the file yield no code. Collected text must be flushed before any other
 * code is sent, or it would end up behind that code.
 */
#include "filters/text/plain/text_reader.h"

#include <utility>

#include "common/locale.h"
#include "filters/text/text.enu.h"
#include "platform/code_page.h"

namespace plain {

FromASCII::FromASCII(const flt::FilterStartInfo& start)
    : CFromFilter(start),
      break_(flt::FltOptGetInt(start.options, "Break", kRecord)),
      stripsBlankLines_(flt::FltOptGetInt(start.options, "Strip Blank Lines", 0)),
      sender_(Next()) {
  const bool isOem = flt::FltOptGetInt(start.options, "ASCII", 0);
  // DOS programs used a different code page outside the United States.
  constexpr uint32_t kWesternEuropeanDos = 850;
  const uint32_t codePage =
      common::GetSystemLocale() == common::kUsEnglish ? platform::kOem : kWesternEuropeanDos;
  for (size_t code = 0; code < characters_.size(); ++code) {
    const std::string byte(1, static_cast<char>(code));
    const std::string meant = isOem ? platform::Transliterate(platform::Decode(byte, codePage)) : byte;
    // The table has one character for each byte, so a longer or empty transliteration becomes a
    // question mark.
    characters_[code] = meant.size() == 1 ? meant[0] : '?';
  }
  // Europeans who use their computer in American English also import such files. In code page 437, this byte
  // is only the lower half of a large integral sign.
  constexpr uint8_t kSectionSign850 = 0xF5;
  if (isOem) characters_[kSectionSign850] = kSectionSign;
  // These entries come last and therefore override the code page and the section sign. "148=33"
  // turns byte 0x94 into an exclamation mark.
  for (const flt::OptionEntry& entry : flt::FltOptGetEntries(start.options, "Remap Char")) {
    const auto from = static_cast<uint64_t>(flt::ParseLeadingNumber(entry.name)),
               to = static_cast<uint64_t>(flt::ParseLeadingNumber(entry.text));
    // A negative number has become a huge one by the cast, so this check rejects it too.
    if (from < characters_.size() && to < characters_.size()) characters_[from] = static_cast<char>(to);
  }
}

int32_t FromASCII::ParseStream(uikit::IZRStream& stream) {
  TextFileDecoder input(*this, stream);
  input_ = &input;
  text_.clear();
  lineEnds_ = 0;
  isIndented_ = followsPageBreak_ = false;
  SendStatus(0);
  WriteRecordNew(nullptr);
  char before = 0;
  for (CharacterRun letters; !(letters = input.Next()).bytes.empty();) {
    // The collected text still belongs to the previous character set and has to be sent with it.
    if (letters.characterSet != characterSet_) Flush();
    characterSet_ = letters.characterSet;
    for (const char byte : letters.bytes) {
      // For a UTF-8 file this table changes nothing, because the decoder converts only if neither
      // "ASCII" nor "Remap Char" is set. So bytes of other character sets pass unchanged.
      const char character = characters_[static_cast<uint8_t>(byte)];
      ProcessCharacter(character, std::exchange(before, character));
    }
  }
  input.LogReplacedCharacters();
  Flush();
  sender_.ReturnToDefaultFont();
  SendStatus(100);
  return 0;
}

void FromASCII::ProcessCharacter(char character, char previousCharacter) {
  // Without the cast, characters from 0x80 could be negative and would be treated as control
  // characters.
  if (static_cast<uint8_t>(character) > ' ') return AddText(character);
  const bool beginsLine = previousCharacter == '\r' || previousCharacter == '\n';
  switch (character) {
    case '\0':
      Flush();
      FltLogMessage(msg::kNotText);
      flt::Fail(TFERR_FILE);
    case ' ':
      isIndented_ |= beginsLine;
      return AddText(' ');
    case '\t':
      isIndented_ |= beginsLine;
      ProcessLineEnds();
      Flush();
      Send(TF_TAB);
      return;
    case '\n':
    case '\r':
      // "\r\n" counts once, since the line feed after a carriage return adds 0.
      lineEnds_ += character == '\r' || previousCharacter != '\r';
      return;
    case '\f':
      // A record can have only one page break. So if a page is blank, it becomes a record of its own.
      if (followsPageBreak_) ProcessLineEnds();
      Flush();
      SendBlankLines();
      Send(TF_PAGE_BREAK);
      followsPageBreak_ = true;
      return;
    // Control characters without a case are dropped.
    case kOldSectionSign:
      return AddText(kSectionSign);
  }
}

void FromASCII::AddText(char character) {
  constexpr size_t kMaxRun = 1024;
  ProcessLineEnds();
  if (text_.size() >= kMaxRun) Flush();
  text_ += character;
}

void FromASCII::Flush() {
  sender_.SendText({characterSet_, text_});
  text_.clear();
}

void FromASCII::ProcessLineEnds() {
  if (!lineEnds_ && !isIndented_ && !followsPageBreak_) return;
  Flush();
  SendStatus(input_->GetPercent());
  const bool beginsRecord = isIndented_ || followsPageBreak_ || lineEnds_ > 1;
  isIndented_ = followsPageBreak_ = false;
  // Joined lines continue the same paragraph, so only the other breaks end the font.
  if (beginsRecord || (break_ != kBlank && break_ != kNothing)) sender_.ReturnToDefaultFont();
  if (beginsRecord) {
    SendBlankLines();
    WriteRecordNew(nullptr);
  } else if (break_ == kBlank) {
    // Flush() has emptied the text, so this blank begins the next piece: "a\r\nb" becomes "a b".
    text_ = " ";
  } else if (break_ != kNothing) {
    Send(break_ == kParagraph ? TF_END_PARA : break_ == kLine ? TF_END_LINE : TF_RECORD_NEW);
  }
  lineEnds_ = 0;
}

void FromASCII::SendBlankLines() {
  // If lines are joined, paragraphs are separated by an empty line. This line isn't imported as a blank line.
  const uint32_t ordinaryLineEnds = break_ == kBlank || break_ == kNothing ? 2 : 1;
  // Three line ends give two blank lines with kRecord, but only one with kBlank. The count is
  // reset even if blank lines are stripped. Callers send these lines before the new record or page
  // break, so they stay at the end of the old record.
  for (uint32_t count = std::exchange(lineEnds_, 0); count > ordinaryLineEnds && !stripsBlankLines_; --count)
    Send(TF_END_LINE);
}

}  // namespace plain
