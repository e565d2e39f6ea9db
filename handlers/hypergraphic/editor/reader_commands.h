// Makes the reader's commands available in the Command Link dialog. To do this, copies them to this library's
// command manager, from which the dialog gets its list. Create a new object each time the dialog opens,
// because extensions can remove their commands from the reader at any time. The destructor deletes the
// copies.
#pragma once

#include <deque>

#include "uikit/extension/kx.h"

namespace handlers::hgx {

class ReaderCommands {
 public:
  // `reader` may be null.
  explicit ReaderCommands(KxMsgProc reader) : areAvailable_(reader && GetBrevioCommands(reader)) {}
  ~ReaderCommands();
  ReaderCommands(const ReaderCommands&) = delete;
  ReaderCommands& operator=(const ReaderCommands&) = delete;

  bool AreAvailable() const { return areAvailable_; }

 private:
  bool GetBrevioCommands(KxMsgProc reader);
  bool GetSomeCommands(KxMsgProc reader, uint32_t firstCommand, uint32_t lastCommand);

  std::deque<tagZRCMDINFOA> records_;
  const bool areAvailable_;
};

}  // namespace handlers::hgx
