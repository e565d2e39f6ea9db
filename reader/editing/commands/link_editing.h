// What the commands of all types of link have in common. A `type` stands for its twin that leads into another
// infobase too. What answers false or none has set the current error.
#pragma once

#include <functional>

#include "common/link_data.h"
#include "reader/view/navigation.h"

namespace reader {

enum class LinkDialogResult { kAccepted, kCancelled, kFailed };
// Shows the link's data to the user, and changes only what the user has changed.
using LinkDialog = std::function<LinkDialogResult(const tagTAVVIEW& view, common::LinkData* data)>;

// Puts a link on the selection, or changes the whole link of this type at the caret.
bool EditLink(common::LinkType type, const LinkDialog& dialog);
// The update procedure of such a command.
bool DoLinkUI(tagCMDUI* ui, common::LinkType type);
// Null unless the link at the caret has this type.
LinkCopy GetLinkOfType(ZWND document, common::LinkType type);
// That link's own, else the one that has the type's name, which is added when it is missing.
std::optional<tagTAVID> FindOrAddLinkStyle(const tagTAVVIEW& view, common::LinkType type);
// Null when a part of it is too long to be stored.
LinkCopy MakeLinkRecord(const common::LinkData& data);

// Empty, and of the usual size.
LinkCopy MakePopupLink();
bool CanWritePopups(const tagTAVVIEW& view);
// Beside the selection. The popup sets the link when it is saved; without a style it is a note.
bool OpenPopupEditor(const tagTAVVIEW& view, const tagTAVLINKA& link, const tagTAVID* style);

}  // namespace reader
