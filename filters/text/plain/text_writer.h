// Writes the bare text, wrapped or not. A table becomes lines of cells with tabs between them; the text of a
// popup follows its link in brackets, and that of a note its paragraph.
//
// The file is in Windows-1252, or in UTF-8 when the text has letters that this lacks. Inside, all is UTF-8.
#pragma once

#include "filters/kit/filter.h"
#include "platform/symbol_face.h"

namespace plain {

class ToASCII final : public flt::FileWriter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  explicit ToASCII(const flt::FilterStartInfo& start);

 private:
  int32_t BeginFile(const std::string& path) override;
  int32_t Write(const flt::Code& code) override;
  int32_t EndFile() override;

  void ApplyFormat(const flt::Code& code);
  int32_t WriteText(std::string_view text);
  int32_t WriteLine(const flt::Code& code);
  int32_t WriteNoteText(const flt::Code& code);
  void EndPopupText();
  void WriteBracketed(std::string text);
  void WriteTableCode(TFCODE code);
  void Text(std::string_view text);
  void WrapLetter(std::string_view letter);
  void FlushWord();
  void WriteTab();
  void EndLine(std::string_view bytes);
  void WriteBytes(std::string_view text);
  void SetEncoding(bool isUtf8);

  const size_t width_, tabSize_;  // a width of 0: not wrapped
  const std::string lineEnd_;

  // The file's own, then those of the popups and notes that are open, from the outermost.
  struct Level {
    std::string noteText;
    std::string popup;              // waits for the end of its link
    std::optional<bool> showsLink;  // once that has text
    bool isHidden = false;
    uint8_t characterSet = 0;
    platform::SignToUnicode signs = nullptr;  // of a face that has them in place of letters
  };
  std::vector<Level> texts_{1};

  struct {
    bool hasText = false;
    size_t column = 0, blanks = 0, letters = 0;  // the last is that of the word
    std::string word;
    // Each has been begun, or has something in it.
    bool isRowOpen = false, isCellOpen = false;
    TFCODE last = TF_NONE;
  } line_;

  std::optional<bool> isUtf8_;  // once that is decided
  std::string heldText_;        // from the first letter that is no ASCII on, until then
  size_t replacedCount_ = 0;
};

}  // namespace plain
