/*
 * Turns message texts with a header into log calls, and the arguments of log calls into readable
 * lines. To send a message, Messages splits off the header, fills in the placeholders and passes
 * the result as the argument of a new message whose text is just "%s". To show one, ParseMessage
 * supplies the flags that FormatRawArguments needs to interpret untyped arguments, and FormatLine
 * adds severity, number and position. A filter session's log takes precedence over the tool's.
 */
#include "filters/kit/messages.h"

#include <algorithm>
#include <charconv>
#include <vector>

#include "filters/kit/file_and_path_utilities.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/file_transaction.h"
#include "uikit/base/locale_resources.h"

namespace flt {
namespace {

// Returns whether the placeholder with this number stands for a string, as in "%1!s!" but not in "%2!lu!".
// Without a format, as in "%1", it stands for a string.
bool IsNumberedText(std::string_view format, char insert) {
  // For "%2!lu!", the closing "!" is at index 5 and follows a "u", so the argument is a number. An
  // unclosed format also means a number, so its argument isn't read as a pointer.
  const size_t start = format.find(std::string{'%', insert});
  if (start == std::string_view::npos) return false;
  if (format.substr(start + 2, 1) != "!") return true;
  const size_t end = format.find('!', start + 3);
  return end != std::string_view::npos && format[end - 1] == 's';
}

common::Insert InsertOf(uintptr_t word, bool isText) {
  return isText ? common::Insert(reinterpret_cast<const char*>(word))
                : common::Insert(static_cast<int32_t>(word));
}

std::string WithPlaces(const tagFLTSESSION* session, std::string message) {
  return session && session->draft ? session->draft->ReplaceTempPaths(std::move(message)) : message;
}

}  // namespace

const char* Messages::GetString(uint32_t textId) const {
  const char* text = tool_->resources->FindString(textId);
  return text ? text : "";
}

const char* Messages::ResultText(int32_t result) const {
  // The text IDs are the negated results. TFERR_GENERAL is the upper end of the range; anything
  // outside it, including 0, gets the general text.
  return GetString(
      static_cast<uint32_t>(result <= TFERR_GENERAL && result >= TFERR_IN_USE ? -result : -TFERR_GENERAL));
}

// Goes from the most specific text to the least: the tool's own strings, then
// platform::GetErrorText, then the general file error, which also serves for error 0 if that has
// no string.
std::string Messages::FileErrorText(int error) const {
  if (error == platform::kDiskFull) return GetString(msg::kDiskFull);
  if (const char* text =
          tool_->resources->FindString(platform::kFirstReasonText + static_cast<uint32_t>(error)))
    return text;
  const std::string text = error ? platform::GetErrorText(error) : "";
  return text.empty() ? ResultText(TFERR_FILE) : text;
}

void Messages::LogText(const tagFLTPOSINFO* position, std::string_view message, Inserts inserts) const {
  // The log functions accept only two untyped arguments. Filling in the placeholders here allows any number
  // and type of arguments.
  const ParsedMessage parsed = ParseMessage(message);
  const std::string filled =
      WithPlaces(session_, inserts.size() ? parsed.FormatText(inserts) : std::string(parsed.text));
  const std::string frame = "@" + std::string(parsed.source) + std::to_string(parsed.number) + ",I" +
                            std::string(parsed.flags) + ";%s";
  if (session_) {
    session_->log(session_, position, frame.c_str(), CodeArgument(filled.c_str()).value, 0);
  } else {
    tool_->log(tool_, position, frame.c_str(), CodeArgument(filled.c_str()).value, 0);
  }
}

void Messages::SetLogSource(const tagFLTPOSINFO& position) const {
  if (session_) {
    session_->log(session_, &position, nullptr, 0, 0);
  } else {
    tool_->log(tool_, &position, nullptr, 0, 0);
  }
}

int32_t Messages::FailWithReason(int32_t result, std::string_view reason) const {
  tool_->reason = WithPlaces(session_, std::string(reason));
  return result;
}

bool Messages::UpdateStatus(uint32_t overallPercent, uint32_t filePercent, const char* file,
                            const char* text) const {
  // Stored even without a callback, because ShouldContinue sends this value again. Without a
  // callback, the work goes on.
  tool_->overallPercent = overallPercent;
  return !tool_->status ||
         tool_->status(tool_->statusContext, overallPercent, filePercent, file, text) != FLTSTATUS_STOP;
}

ParsedMessage ParseMessage(std::string_view message) {
  const size_t end = message.find(';');
  if (!message.starts_with('@') || end == std::string_view::npos) return {.text = message};
  ParsedMessage parsed{.text = message.substr(end + 1)};
  if (parsed.text.starts_with(' ')) parsed.text.remove_prefix(1);

  std::string_view header = message.substr(1, end - 1);
  if (!header.empty() && !platform::IsDigit(header[0])) {
    // Without a colon, the minimum is the last index, so the whole header becomes the source.
    // "TavFlt:2111,IP" gives "TavFlt:" and leaves "2111,IP", hence type 2 (Error), number 2111 and
    // flags "IP".
    parsed.source = header.substr(0, std::min(header.find(':'), header.size() - 1) + 1);
    header.remove_prefix(parsed.source.size());
  }
  if (!header.empty() && platform::IsDigit(header[0])) {
    parsed.type = static_cast<FLTLOGTYPE>(header[0] - '0');
    std::from_chars(header.data(), header.data() + header.size(), parsed.number);
  }
  if (const size_t comma = header.find(','); comma != std::string_view::npos)
    parsed.flags = header.substr(comma + 1);
  return parsed;
}

std::string ParsedMessage::FormatText(std::span<const common::Insert> inserts) const {
  if (HasFlag('I')) return common::FormatPrintf(text, inserts);
  return HasFlag('F') ? common::FormatText(text, inserts) : std::string(text);
}

std::string ParsedMessage::FormatRawArguments(uintptr_t first, uintptr_t second) const {
  // If the sender has already filled in the placeholders, there are no arguments. Any "%" in such a text is
  // ordinary text.
  if (HasFlag('I') ? !first : !HasFlag('F')) return std::string(text);
  std::vector<bool> texts = HasFlag('I') ? common::FindStringPlaceholders(text)
                                         : std::vector{IsNumberedText(text, '1'), IsNumberedText(text, '2')};
  // Leaves exactly two entries. A missing one becomes false, so an argument without a placeholder
  // is treated as a number and not as a pointer.
  texts.resize(2);
  const common::Insert inserts[] = {InsertOf(first, texts[0]), InsertOf(second, texts[1])};
  return FormatText(inserts);
}

std::string ParsedMessage::FormatLine(const tagFLTPOSINFO* position, std::string_view formattedText) const {
  std::string line;
  // Types without a name get neither prefix nor position. FindMessageNumber reads the number back
  // from this layout, so the blank before the source and the digits right after its colon must
  // stay.
  if (const char* name = GetLogClassName(type)) {
    line = std::string(name) + " " + std::string(source) + std::to_string(number) + " ";
    const std::string place = position ? GetPosInfoStr(*position) : "";
    if (!place.empty()) line += place + " ";
  }
  return ToSingleLine(line.append(formattedText));
}

const char* GetLogClassName(FLTLOGTYPE type) {
  static constexpr const char* kNames[] = {nullptr, "Failure", "Error", "Warning", "Notice", "Debug"};
  return type < std::size(kNames) ? kNames[type] : nullptr;
}

std::string GetPosInfoStr(const tagFLTPOSINFO& position) {
  switch (position.kind) {
    case FLTPOS_TEXT:
      return std::string(ToStringView(position.text));
    case FLTPOS_TEMPLATE:
      return FormatPosStr(ToStringView(position.text), position);
    case FLTPOS_LINE:
      return FormatPosStr("(%L, %C)", position);
    case FLTPOS_OFFSET:
      return FormatPosStr("(%O)", position);
    case FLTPOS_RECORD:
      return FormatPosStr("(Record# %R)", position);
    default:
      return "";
  }
}

std::string FormatPosStr(std::string_view pattern, const tagFLTPOSINFO& position) {
  return ExpandPlaceholders(pattern, [&](char letter) -> std::optional<std::string> {
    switch (letter) {
      case 'L':
        return std::to_string(position.line);
      case 'C':
        return std::to_string(position.column);
      case 'R':
        return std::to_string(position.record);
      case 'I':
        return std::to_string(position.item);
      case 'O':
        return std::to_string(position.offset);
      case 'F':
        return std::string(GetPtrToBaseFileName(ToStringView(position.file)));
      case 'P':
        return std::string(ToStringView(position.file));
      case '%':
        return "%";
      default:
        return std::nullopt;
    }
  });
}

std::string ToSingleLine(std::string_view text) {
  std::string line(text);
  // The parameter must be unsigned: where char is signed, Windows-1252 letters from 0x80 up would
  // be negative and turn into blanks.
  std::ranges::replace_if(
      line, [](unsigned char c) { return c < ' '; }, ' ');
  return line;
}

}  // namespace flt
