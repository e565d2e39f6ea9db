// What the program says and asks, and who hears it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/message.h"
#include "production/resources/messages.enu.h"

namespace production {

// Each is the number of a caption.
enum MessageKind : uint32_t {
  kError = msg::kAtelierError,
  kWarning = msg::kAtelierWarning,
  kFailure = msg::kAtelierFailure,
  kNotice = msg::kAtelierNotice,
  kQuestion = msg::kAtelierQuestion
};

// The results that callers compare. Any other is just the number of its message.
enum : int32_t {
  kSkipped = 2043,
  kNoDirectory = msg::kCannotCreateDirectory,
  kUserCancelled = msg::kCancelledByUser,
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
  enum Kind { kThisFile, kAllFiles, kSkip, kCancel };
  Kind kind = kCancel;
  size_t candidate = 0;
};

// Windows, a terminal or a test.
class User {
 public:
  // True for Yes, and for what is no question.
  virtual bool ShowMessage(MessageKind kind, const std::string& text) = 0;
  // `isRecognized`: whether the candidates are those that take the file. Else they are all there are.
  virtual TypeChoice ChooseFileType(const std::string& path, const std::vector<Tool>& candidates,
                                    bool isRecognized) = 0;

 protected:
  ~User() = default;
};

std::string GetMessageText(uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// The message in every language. A file has it in the language of the user who wrote the file.
const std::vector<std::string>& GetMessageTranslations(uint32_t textId);
// Tells the user of the running `Session`.
bool ATMessage(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// The same for a function that gives up: it answers false.
bool ShowErrorAndFail(MessageKind kind, uint32_t textId, std::initializer_list<common::Insert> inserts = {});
// The code when it is one of the program's own, and 0 when it is the framework's.
int32_t ATGetError(int32_t code);

}  // namespace production
