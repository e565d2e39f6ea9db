// Messages for the log. Their texts lie in the framework's resource module and begin with a header:
//
//   @TavFlt:2111,IP; Level '%s': %s
//
// That is the source, a number whose first digit is the class, and flags: I for inserts as printf has them, F
// for "%1!s!", P when the place in the input is wanted.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "common/message.h"
#include "filters/kit/session.h"

namespace flt {

using Inserts = std::initializer_list<common::Insert>;

// A tool's way to its texts and its log. It is copied freely.
class Messages {
 public:
  Messages(tagTOOLSESSION* tool) : tool_(tool) {}
  // A message with the flag P then gets the place from the filter that is parsing.
  Messages(tagFLTSESSION* session) : tool_(session->tool), session_(session) {}

  tagTOOLSESSION* Tool() const { return tool_; }
  // Empty when there is none.
  const char* GetString(uint32_t id) const;
  // The text of a negative result; "General error" for any other.
  const char* ResultText(int32_t result) const;
  // What a platform::FileError means.
  std::string FileErrorText(int error) const;

  void FltLogMessage(uint32_t number, Inserts inserts = {}) const {
    LogText(nullptr, GetString(number), inserts);
  }
  void FltLogMessage(uint32_t number, const tagFLTPOSINFO* position, Inserts inserts = {}) const {
    LogText(position, GetString(number), inserts);
  }
  void LogText(const tagFLTPOSINFO* position, std::string_view message, Inserts inserts = {}) const;
  // Tells the log whose messages follow.
  void SetLogSource(const tagFLTPOSINFO& position) const;

  // Gives the framework the reason of a failure to log, and answers `result`.
  int32_t FailWithReason(int32_t result, std::string_view reason) const;

  // Calls the application's status callback. False when it says stop.
  bool UpdateStatus(uint32_t overallPercent, uint32_t filePercent, const char* file, const char* text) const;
  // The same without news, for a tool that waits.
  bool ShouldContinue() const { return UpdateStatus(tool_->overallPercent, 0, nullptr, nullptr); }

 private:
  tagTOOLSESSION* tool_;
  tagFLTSESSION* session_ = nullptr;
};

struct ParsedMessage {
  std::string_view source;  // with its colon
  uint32_t number = 0;
  FLTLOGTYPE type = FLTLOG_PLAIN;
  std::string_view flags;
  std::string_view text;

  bool HasFlag(char flag) const { return flags.find(flag) != std::string_view::npos; }
  // The text with its inserts, as the flags say.
  std::string FormatText(std::span<const common::Insert> inserts) const;
  // The same with bare words; each placeholder decides whether its word is a text.
  std::string FormatRawArguments(uintptr_t first, uintptr_t second) const;
  // "Error TavFlt:2111 (12, 5) " and the filled text, on one line.
  std::string FormatLine(const tagFLTPOSINFO* position, std::string_view formattedText) const;
};
ParsedMessage ParseMessage(std::string_view message);

// "Failure" to "Debug"; null for any other class.
const char* GetLogClassName(FLTLOGTYPE type);
std::string GetPosInfoStr(const tagFLTPOSINFO& position);
std::string FormatPosStr(std::string_view pattern, const tagFLTPOSINFO& position);

// Control characters become blanks.
std::string ToSingleLine(std::string_view text);
// Replaces each "%x" by what `expand` gives for the capital X; when that is none, the two stay.
template <typename Expand>
std::string ExpandPlaceholders(std::string_view pattern, Expand expand) {
  std::string text;
  for (size_t i = 0; i < pattern.size(); ++i) {
    if (pattern[i] != '%' || i + 1 == pattern.size()) {
      text += pattern[i];
      continue;
    }
    const char letter = pattern[++i];
    const std::optional<std::string> value =
        expand(letter >= 'a' && letter <= 'z' ? char(letter - 32) : letter);
    text += value ? *value : std::string{'%', letter};
  }
  return text;
}

}  // namespace flt
