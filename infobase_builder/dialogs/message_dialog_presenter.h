// Shows messages and questions to the user in windows
#pragma once

#include "infobase_builder/base/user_messages.h"

namespace infobase_builder {

class MessageDialogPresenter final : public User {
 public:
  bool ShowMessage(MessageKind kind, const std::string& text) override;
  TypeChoice ChooseFileType(const std::string& path, const std::vector<Tool>& candidates,
                            bool isRecognized) override;
};

}  // namespace infobase_builder
