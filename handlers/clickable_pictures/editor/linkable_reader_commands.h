// Makes the reader's commands available in the Command Link dialog. To do this, copies them to this library's
// command manager, from which the dialog gets its list. Create a new object each time the dialog opens,
// because extensions can remove their commands from the reader at any time. The destructor deletes the
// copies.
#pragma once

#include <deque>

#include "uikit/extension/kx.h"

namespace handlers::hgx {

class LinkableReaderCommands {
 public:
  // `reader` may be null.
  explicit LinkableReaderCommands(KxMsgProc reader) : areAvailable_(reader && GetBrevioCommands(reader)) {}
  ~LinkableReaderCommands();
  LinkableReaderCommands(const LinkableReaderCommands&) = delete;
  LinkableReaderCommands& operator=(const LinkableReaderCommands&) = delete;

  bool AreAvailable() const { return areAvailable_; }

 private:
  bool GetBrevioCommands(KxMsgProc reader);
  bool GetSomeCommands(KxMsgProc reader, uint32_t firstCommand, uint32_t lastCommand);

  std::deque<tagZRCMDINFOA> records_;
  const bool areAvailable_;
};

}  // namespace handlers::hgx
