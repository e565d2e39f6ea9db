// The editor's commands, and when they are available. For each button of the tool palette, the text with the
// number of its command contains a description for screen readers and the tooltip: "prompt\ntip".
#pragma once

#include "handlers/hypergraphic/editor/area_model.h"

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

// These functions return nullopt for commands that have a different purpose.
std::optional<uint8_t> GetTool(uint32_t command);
std::optional<common::LinkType> GetLinkStyle(uint32_t command);
std::optional<common::LinkType> GetEditedLinkType(uint32_t command);
// Returns the type whose dialog is used to edit links of this type.
constexpr common::LinkType GetDialogLinkType(common::LinkType type) {
  using enum common::LinkType;
  return type == kInterJump ? kJump : type == kInterQuery ? kQuery : type;
}
// Returns the position in the stacking order to which the command would move the selected area. Returns
// nullopt for other commands.
std::optional<size_t> GetReorderedIndex(const AreaModel& model, uint32_t command);

struct CommandState {
  bool enabled = true;
  std::optional<bool> isChecked;  // set only for commands that are one of several choices
};
CommandState Hgx_UpdateCommandUI(const AreaModel& model, uint32_t command);

}  // namespace handlers::hgx
