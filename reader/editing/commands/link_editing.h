// Functions that the commands for all types of links use. A `type` such as kJump also includes the links of
// this type that lead to another infobase (kInterJump). If one of these functions fails, it sets the current
// error.
#pragma once

#include <functional>

#include "common/link_data.h"
#include "reader/view/navigation.h"

namespace reader {

enum class LinkDialogResult { kAccepted, kCancelled, kFailed };
// A dialog that displays the data of a link, and changes only what the user has changed.
using LinkDialog = std::function<LinkDialogResult(const tagTAVVIEW& view, common::LinkData* data)>;

// Adds a link to the selected text, or changes the whole link of this type at the caret.
bool EditLink(common::LinkType type, const LinkDialog& dialog);
// The update procedure of the command for this type of link.
bool DoLinkUI(tagCMDUI* ui, common::LinkType type);
// Returns the link at the caret, or null if it doesn't have this type.
LinkCopy GetLinkOfType(ZWND document, common::LinkType type);
// Returns the style of the link of this type at the caret. If there is none, returns the style that has the
// name of the type. If the infobase doesn't contain this style, adds it.
std::optional<tagTAVID> FindOrAddLinkStyle(const tagTAVVIEW& view, common::LinkType type);
// Returns null if a part of the link is too long to be stored.
LinkCopy MakeLinkRecord(const common::LinkData& data);

// Returns a popup link without text, which has the default size.
LinkCopy MakePopupLink();
bool CanWritePopups(const tagTAVVIEW& view);
// Opens a popup next to the selection, so that the user can edit its text. Saving the popup sets the link. If
// `style` is null, the popup is a note.
bool OpenPopupEditor(const tagTAVVIEW& view, const tagTAVLINKA& link, const tagTAVID* style);

}  // namespace reader
