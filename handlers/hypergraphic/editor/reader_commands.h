// Copies of the reader's commands in this library's command manager, where the Command Link dialog lists
// them. They are there as long as this lives, since extensions may withdraw theirs at any time.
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
  bool GetSomeCommands(KxMsgProc reader, uint32_t first, uint32_t last);

  std::deque<tagZRCMDINFOA> records_;
  const bool areAvailable_;
};

}  // namespace handlers::hgx
