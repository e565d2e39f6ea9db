// Where the codes and messages of one file go.
#pragma once

#include <set>

#include "filters/kit/filter.h"

namespace word {

// The numbers of the texts that both readers need.
struct MessageIds {
  uint32_t opening, fonts, styles, information;  // stages
  uint32_t damaged, unknownModifier, unsupportedField, badPictureField, pictureNotFound;
  uint32_t unreadableObject, missingCharacters, lostFormats, noTemporaryFile;
};

class Output {
 public:
  Output(const flt::CFromFilter& filter, const MessageIds& texts, const std::string& path);

  const MessageIds& GetMessageIds() const { return texts_; }
  const std::string& GetPath() const { return path_; }

  // Gives the writer's answer. A negative one is thrown, and nothing is sent after it.
  int32_t Send(TFCODE code, const void* data = nullptr, flt::CodeArgument number = {});
  // Neighbouring characters go out together, before the next code.
  void Write(char character) {
    text_ += character;
    if (text_.size() >= kMaxTextLength) Flush();
  }
  // Control characters are left out.
  void Write(std::string_view text);
  // The nearest form, or the character of a symbol font; else a question mark, which is counted.
  std::string ToInfobaseText(char32_t character);
  void WriteUnicode(char32_t character) { Write(ToInfobaseText(character)); }
  void Flush();

  void BeginStage(uint32_t textId);
  // From here on the position is a paragraph.
  void BeginText();
  void CountParagraph() { ++position_.item; }
  void SendStatus(uint32_t percent);
  void SendStatus() { SendStatus(percent_); }
  // Reports the characters that had no form, and 100 per cent.
  void Finish();

  // Ask `MayTake` before reading a file that the document names; call `NoteTaken` when it has come in.
  bool MayInclude(const std::string& file) const;
  void AddIncluded(const std::string& file) const;

  void Log(uint32_t messageId, flt::Inserts inserts = {}) const;
  // Until it is off again, messages are left out: something else may still help.
  void SetQuiet(bool on) { isQuiet_ = on; }
  // Once for each number.
  void LogOnce(uint32_t messageId, uint32_t number);
  // Logs and throws. The position of the message is the file.
  [[noreturn]] void Fail(int32_t result, uint32_t messageId, flt::Inserts inserts) const;
  // The same with the file as insert.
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
  size_t replacedCount_ = 0;
  std::set<std::pair<uint32_t, uint32_t>> logged_;
  bool isStopped_ = false, isQuiet_ = false;
};

// Does `close` also when `work` fails: the next file of a list goes to the same writer.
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
