// Messages and questions for the user, and the interface through which they are shown
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/message.h"
#include "infobase_builder/resources/messages.enu.h"

namespace infobase_builder {

// The kinds of messages. Each value is the string ID of the message's caption.
enum MessageKind : uint32_t {
  kError = msg::kAtelierError,
  kWarning = msg::kAtelierWarning,
  kFailure = msg::kAtelierFailure,
  kNotice = msg::kAtelierNotice,
  kQuestion = msg::kAtelierQuestion
};

// Result codes that callers check. Every other result code is simply the ID of its message.
enum : int32_t {
  kSkipped = 2043,
  kNoDirectory = msg::kCannotCreateDirectory,
  kUserCancelled = msg::kCanceledByUser,
  kNotWritten = msg::kCannotWriteProject,
  kNotLoaded = msg::kCannotLoadProject,
  kSettingsNotWritten = msg::kCannotSaveSettings,
  kFilesAreMissing = msg::kFilesAreMissing,
  kStopAdding = 2200,
};

struct Tool {
  std::string key, name;
};

struct TypeChoice {
  enum Kind { kThisFile, kAllFiles, kSkip, kCancel, kNobodyAsked };
  Kind kind = kCancel;
  size_t candidate = 0;
};

// Shows messages and questions to the user: in windows, in a terminal, or in a test that answers them.
class User {
 public:
  // Shows a message. For a question, returns whether the user has answered Yes; for all other messages,
  // returns true.
  virtual bool ShowMessage(MessageKind kind, const std::string& text) = 0;
  // Asks which type a file has. If `isRecognized` is true, the candidates are the filters that can read the
  // file; otherwise, no filter recognized it and all filters are listed.
  virtual TypeChoice ChooseFileType(const std::string& path, const std::vector<Tool>& candidates,
                                    bool isRecognized) = 0;

 protected:
  ~User() = default;
};

std::string GetMessageText(uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// Returns the message in all languages of the user interface. Files contain messages in the language of the
// user who wrote them, so code that looks for a message must try every language.
const std::vector<std::string>& GetMessageTranslations(uint32_t textId);
// Shows the message to the user of the running `InfobaseAndFilterSession`. For a question, returns whether
// the user has answered Yes; for all other messages, returns true.
bool ATMessage(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// Shows the message and always returns false, so that a function can report an error and fail in one
// statement.
bool ShowErrorAndFail(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// Returns the result code if it is one of this program's own, and 0 if it comes from the filter framework.
int32_t ATGetError(int32_t code);

}  // namespace infobase_builder
