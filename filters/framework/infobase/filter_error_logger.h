// Logs errors for the infobase writer and reader, and gives them access to their filter session. Also
// converts the arguments of codes and tokens, which can be integers or pointers.
#pragma once

#include <cstdint>
#include <string>

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/filter.h"
#include "manager/tav.h"

namespace framework::infobase {

template <class T>
uintptr_t ToInteger(const T* pointer) {
  return reinterpret_cast<uintptr_t>(pointer);
}
template <class T>
const T* ToPointer(uintptr_t value) {
  return reinterpret_cast<const T*>(value);
}
inline const char* NullToEmpty(const char* text) {
  return text ? text : "";
}
inline bool IsEmpty(const char* text) {
  return !text || !*text;
}

class FilterErrorLogger {
 public:
  explicit FilterErrorLogger(tagFLTSESSION* session) : session_(session), messages_(session) {}

  tagFLTSESSION& Session() const { return *session_; }
  tagTOOLSESSION& Tool() const { return *session_->tool; }
  const char* Text(uint32_t textId) const { return messages_.GetString(textId); }

  template <class... Inserts>
  void Log(uint32_t messageId, const Inserts&... inserts) const {
    messages_.FltLogMessage(messageId, flt::Inserts{inserts...});
  }
  // Logs a message that contains a path, and the number and text of a platform::FileError.
  void LogFileError(uint32_t messageId, const std::string& path, int error) const {
    Log(messageId, path, error, messages_.FileErrorText(error));
  }
  // Logs a message that ends with the manager's last error. Returns `result`.
  template <class... Inserts>
  int32_t LogFailure(int32_t result, uint32_t messageId, const Inserts&... inserts) const {
    Log(messageId, inserts..., std::string(Tav_GetErrorA()));
    return result;
  }
  // Logs the manager's last error, and returns an error code that ends the import or export. The manager's
  // own error codes can't be returned, because they are positive, and readers continue after positive
  // results.
  int32_t FailWithManagerError(uint32_t messageId) const {
    const std::string reason = Tav_GetErrorA();
    Log(messageId, reason);
    return messages_.FailWithReason(TFERR_GENERAL, reason);
  }
  // Logs a message, and ends the import or export by throwing an exception.
  template <class... Inserts>
  [[noreturn]] void Fail(uint32_t messageId, const Inserts&... inserts) const {
    Log(messageId, inserts...);
    flt::Fail(TFERR_GENERAL);
  }
  // Checks the result of a function that defines an item, such as a style. If the function has failed, logs
  // an error that names the kind of item. `kindTextId` is the string ID of this name.
  int32_t LogIfNotDefined(int32_t result, uint32_t kindTextId) const {
    return result == TAV_OK ? 0 : LogFailure(result, msg::kCannotDefine, Text(kindTextId));
  }
  // Checks the result of a function that changes an existing item. If another user is changing the same item,
  // the function has no effect. This is logged, but isn't an error.
  int32_t LogIfNotChanged(int32_t result, uint32_t kindTextId) const {
    LogIfNotDefined(result, kindTextId);
    return result == TAV_IN_USE ? TFERR_KEPT : result;
  }

 private:
  tagFLTSESSION* session_;
  flt::Messages messages_;
};

}  // namespace framework::infobase
