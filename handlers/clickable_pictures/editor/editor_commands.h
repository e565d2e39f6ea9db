// The link editor's commands, and when they are available. For each button on the tool palette, there is a
// message with the same ID as the button's command. It contains a description for screen readers and, on a
// second line, the tooltip.
#pragma once

#include "handlers/clickable_pictures/editor/area_model.h"

namespace handlers::hgx {

enum Command : uint32_t {
  kCmdClose = 20007,
  kCmdAbout = 20011,
  kCmdDelete = 20012,
  kCmdRectangle = 20023,
  kCmdRoundedRectangle = 20024,
  kCmdEllipse = 20025,
  kCmdSelect = 20026,
  kCmdEditQuery = 20029,
  kCmdEditNamedPopup = 20030,
  kCmdEditJump = 20031,
  kCmdEditObject = 20032,
  kCmdEditData = 20033,
  kCmdBringToFront = 20035,
  kCmdSendToBack = 20036,
  kCmdBringForward = 20037,
  kCmdSendBackward = 20038,
  kCmdJumpStyle = 20040,
  kCmdNamedPopupStyle = 20041,
  kCmdQueryStyle = 20043,
  kCmdDataStyle = 20044,
  kCmdProgramStyle = 20045,
  kCmdObjectStyle = 20046,
  kCmdWebStyle = 20048,
  kCmdCommandStyle = 20049,
  kCmdEditProgram = 20050,
  kCmdEditWeb = 20052,
  kCmdEditCommand = 20053,
  kCmdSave = 57603,
  kCmdHelp = 57670,
};

// `GetTool` is for commands that select a tool, `GetNewLinkType` for those that choose the type of new links,
// and `GetEditedLinkType` for those that edit a link. The functions return nullopt for all other commands.
std::optional<uint8_t> GetTool(uint32_t command);
std::optional<common::LinkType> GetNewLinkType(uint32_t command);
std::optional<common::LinkType> GetEditedLinkType(uint32_t command);
// Returns the link type that determines which dialog edits links of this type. The result differs from `type`
// only for links to other infobases, which use the same dialogs as links within an infobase.
constexpr common::LinkType GetDialogLinkType(common::LinkType type) {
  using enum common::LinkType;
  return type == kInterJump ? kJump : type == kInterQuery ? kQuery : type;
}
// Returns the position in the stacking order to which the command would move the selected area. Returns
// nullopt if the command doesn't reorder areas.
std::optional<size_t> GetReorderedIndex(const AreaModel& model, uint32_t command);

struct CommandState {
  bool enabled = true;
  std::optional<bool> isChecked;  // set only for commands that are one of several choices
};
CommandState Hgx_UpdateCommandUI(const AreaModel& model, uint32_t command);

}  // namespace handlers::hgx
