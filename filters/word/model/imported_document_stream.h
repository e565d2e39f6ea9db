// Sends the results of importing one file: messages, and codes, which are the pieces of a document that
// filters exchange. The codes go to a writer, which stores them in an infobase or another document.
#pragma once

#include <set>

#include "filters/kit/filter.h"

namespace word {

// IDs of the messages that both readers need. One reader is for Word 2.0 to 95, the other one for Word 97 and
// later.
struct MessageIds {
  uint32_t opening, fonts, styles, information;  // stages of the import, displayed as its status
  uint32_t damaged, unknownModifier, unsupportedField, badPictureField, pictureNotFound;
  uint32_t unreadableObject, missingCharacters, lostFormats, noTemporaryFile;
};

class ImportedDocumentStream {
 public:
  ImportedDocumentStream(const flt::CFromFilter& filter, const MessageIds& texts, const std::string& path);

  const flt::Messages& GetMessages() const { return filter_; }
  const MessageIds& GetMessageIds() const { return texts_; }
  const std::string& GetPath() const { return path_; }

  // Sends a code to the writer and returns its answer. If the answer is negative, throws it as an error, and
  // sends nothing more after that.
  int32_t Send(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {});
  // Consecutive characters are collected and sent together before the next code.
  void Write(char character) {
    text_ += character;
    if (text_.size() >= kMaxTextLength) Flush();
  }
  // Writes the text without its control characters.
  void Write(std::string_view text);
  // Converts a character to the nearest equivalent in Windows-1252. A character from a symbol font keeps its
  // code in that font. If there is no equivalent, returns a question mark and counts it for the message in
  // `FinishDocument`. The result can depend on the character that was written last.
  std::string ToInfobaseText(char32_t character);
  void WriteUnicode(char32_t character) { Write(ToInfobaseText(character)); }
  void Flush();

  void BeginStage(uint32_t statusTextId);
  // Call this when the text begins. From then on, the status and messages contain the number of the current
  // paragraph.
  void BeginText();
  void CountParagraph() { ++position_.item; }
  void SendStatus(uint32_t percent);
  void SendStatus() { SendStatus(percent_); }
  // Logs how many characters couldn't be converted, and reports 100 percent.
  void FinishDocument();

  // Before you read a file that the document refers to, call `MayIncludeFile` to find out whether this is
  // allowed. After the file has been imported, call `AddIncludedFile`, so that the log can mention it.
  bool MayIncludeFile(const std::string& file) const;
  void AddIncludedFile(const std::string& file) const;

  void Log(uint32_t messageId, flt::Inserts inserts = {}) const;
  // While this is on, no messages are logged. Use it if a failure doesn't matter yet, because an alternative
  // may still succeed.
  void SetSuppressesMessages(bool on) { isQuiet_ = on; }
  // Logs the message only once for each value of `number`.
  void LogOnce(uint32_t messageId, uint32_t number);
  // Logs a message and throws `result`. The message refers to the file, not to a paragraph.
  [[noreturn]] void Fail(int32_t result, uint32_t messageId, flt::Inserts inserts) const;
  // Logs a message whose only insert is the path of the file, and throws `result`.
  [[noreturn]] void Fail(int32_t result, uint32_t messageId) const { Fail(result, messageId, {path_}); }

 private:
  static constexpr size_t kMaxTextLength = 16 << 10;
  int32_t ForwardCode(TFCODE code, const void* data, flt::CodeArgument number);

  const flt::CFromFilter& filter_;
  const MessageIds& texts_;
  const std::string path_;
  tagFLTPOSINFO position_;
  uint32_t percent_ = 0;
  std::string text_;
  char previousCharacter_ = '\0';  // the character before `text_`; 0 if it isn't in the same line of text
  size_t replacedCount_ = 0;
  std::set<std::pair<uint32_t, uint32_t>> logged_;
  bool isStopped_ = false, isQuiet_ = false;
};

// Calls `close` even if `work` throws. Otherwise, the writer would still be inside an open structure when it
// receives the next file.
template <typename Work, typename Close>
void RunAndClose(Work&& work, Close&& close) {
  try {
    work();
  } catch (...) {
    close();
    throw;
  }
  close();
}

}  // namespace word
