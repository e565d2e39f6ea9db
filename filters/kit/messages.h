// Messages for the log. Their texts are in the framework's resources and begin with a header:
//
//   @TavFlt:2111,IP; Level '%s': %s
//
// The header consists of the source, a number whose first digit is the severity (FLTLOGTYPE), and flags:
//
//   I  the text contains printf placeholders, such as %s
//   F  the text contains numbered placeholders, such as %1!s!
//   P  the log shows the position in the input
//
// No library exports the functions in this file. A third-party filter therefore passes its messages to `log`
// (session.h), in Windows-1252:
//
//   session->log(session, nullptr, "@Recipes:2001,IP; '%s' has no title.", uintptr_t(name), 0);
//
// After importing a file, Brevio shows failures, errors and warnings. After exporting one, it shows only
// failures and errors. The log of Atelier also contains notices.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "common/message.h"
#include "filters/kit/session.h"

namespace flt {

using Inserts = std::initializer_list<common::Insert>;

// Gives a tool access to its strings and its log. Copies are cheap.
class Messages {
 public:
  Messages(tagTOOLSESSION* tool) : tool_(tool) {}
  // If a filter session is passed, messages with the flag P show the reader's current position.
  Messages(tagFLTSESSION* session) : tool_(session->tool), session_(session) {}

  tagTOOLSESSION* Tool() const { return tool_; }
  // Returns the string with this ID, or an empty string if there is none.
  const char* GetString(uint32_t textId) const;
  // Returns the error message for a negative result, or "General error" if there is no specific message.
  const char* ResultText(int32_t result) const;
  // Returns the error message for a platform::FileError.
  std::string FileErrorText(int error) const;

  void FltLogMessage(uint32_t messageId, Inserts inserts = {}) const {
    LogText(nullptr, GetString(messageId), inserts);
  }
  void FltLogMessage(uint32_t messageId, const tagFLTPOSINFO* position, Inserts inserts = {}) const {
    LogText(position, GetString(messageId), inserts);
  }
  void LogText(const tagFLTPOSINFO* position, std::string_view message, Inserts inserts = {}) const;
  // Tells the log which file the following messages are about.
  void SetLogSource(const tagFLTPOSINFO& position) const;

  // Passes the reason for the failure to the framework, which logs it. Returns `result`.
  int32_t FailWithReason(int32_t result, std::string_view reason) const;

  // Shows the progress by calling the application's status callback. Returns false if the user wants to stop.
  bool UpdateStatus(uint32_t overallPercent, uint32_t filePercent, const char* file, const char* text) const;
  // Returns false if the user wants to stop. Call this regularly while a tool is waiting and there is no
  // progress to report.
  bool ShouldContinue() const { return UpdateStatus(tool_->overallPercent, 0, nullptr, nullptr); }

 private:
  tagTOOLSESSION* tool_;
  tagFLTSESSION* session_ = nullptr;
};

struct ParsedMessage {
  std::string_view source;  // including the colon
  uint32_t number = 0;
  FLTLOGTYPE type = FLTLOG_PLAIN;
  std::string_view flags;
  std::string_view text;

  bool HasFlag(char flag) const { return flags.find(flag) != std::string_view::npos; }
  // Returns the text with its placeholders filled in. `flags` determines the syntax of the placeholders.
  std::string FormatText(std::span<const common::Insert> inserts) const;
  // Like FormatText, but with untyped arguments. If a placeholder stands for a string, its argument is
  // converted to a const char*, otherwise to a number.
  std::string FormatRawArguments(uintptr_t first, uintptr_t second) const;
  // Returns a complete line for the log: a prefix such as "Error TavFlt:2111 (12, 5) ", followed by the
  // formatted text.
  std::string FormatLine(const tagFLTPOSINFO* position, std::string_view formattedText) const;
};
ParsedMessage ParseMessage(std::string_view message);

// Returns the name of a message type, such as "Failure" or "Debug", or null if the type has no name.
const char* GetLogClassName(FLTLOGTYPE type);
std::string GetPosInfoStr(const tagFLTPOSINFO& position);
std::string FormatPosStr(std::string_view pattern, const tagFLTPOSINFO& position);

// Replaces control characters with blanks.
std::string ToSingleLine(std::string_view text);
// Replaces placeholders such as "%x". `expand` gets the letter in uppercase and returns the replacement, or
// nullopt to leave the placeholder unchanged.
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
