#include "handlers/clickable_pictures/editor/linkable_reader_commands.h"

#include "uikit/commands/command_manager.h"

namespace handlers::hgx {
namespace {

// The first ID in each range of command IDs in the reader, and the end of the last range.
constexpr uint32_t kRangeStarts[] = {1000, 1501, 2002, 2503, 3004,  3505,
                                     4006, 4507, 5008, 5509, 10510, 65536};
constexpr uint32_t kMaxGap = 29;  // if more consecutive IDs than this are unused, the range contains no
                                  // further commands

}  // namespace

LinkableReaderCommands::~LinkableReaderCommands() {
  uikit::CmdMgr_Destroy();
}

bool LinkableReaderCommands::GetBrevioCommands(KxMsgProc reader) {
  for (size_t i = 1; i < std::size(kRangeStarts); ++i)
    if (!GetSomeCommands(reader, kRangeStarts[i - 1], kRangeStarts[i] - 1)) return false;
  return true;
}

bool LinkableReaderCommands::GetSomeCommands(KxMsgProc reader, uint32_t firstCommand, uint32_t lastCommand) {
  for (uint32_t id = firstCommand, gap = 0; id <= lastCommand && gap <= kMaxGap; ++id) {
    const tagZRCMDINFOA* command = nullptr;
    void* module = nullptr;
    gap = Kx_GetCommandInfo(reader, id, &command, &module) && command ? 0 : gap + 1;
    if (gap == 0 && !uikit::CmdMgr_RegisterCommand(&records_.emplace_back(*command), id, module))
      return false;
  }
  return true;
}

}  // namespace handlers::hgx
