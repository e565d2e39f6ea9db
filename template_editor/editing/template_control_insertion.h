// Creates new controls and new templates
#pragma once

#include <set>

#include "template_editor/editing/template_editor.h"

namespace template_editor {

// Reports whether this is an edit box, a check box or a radio button. Queries refer to these by number.
bool IsQueryVariable(Kind controlKind);

// Returns the ID for a new control of this type. For a query variable, this is the highest ID of this type
// plus 1, or the lowest free one if that isn't possible. All other types have a fixed ID. Returns nullopt if
// the template can't have another control of this type.
std::optional<uint16_t> GetNextControlID(const TemplateEditor& editor, Kind kind);

// Returns the position in tab order for a new control of this type: at the end, but before OK, Cancel and
// similar buttons.
size_t GetInsertPosition(const TemplateEditor& editor, Kind kind);

bool IsToolEnabled(const TemplateEditor& editor, Kind kind);

// Adds a control with the position and size of the rubber band, and selects it. If the band is too narrow or
// too flat, the control gets the default size. Returns false if the template can't have another control of
// this type.
bool InsertControl(TemplateEditor& editor, Kind kind, const ZRECT& band);
// Adds a control at the first position where it covers no other control. This is for users who work without a
// mouse.
bool InsertControl(TemplateEditor& editor, Kind kind);

struct WizardChoices {
  std::string caption, query, help;
  std::set<Kind> controls;  // in addition to a text, an edit box, OK and Cancel, which are always included
};

// These functions return the initial contents of a template, with captions in the user's language.
templates::QueryTemplateFile MakeNewTemplate();
templates::QueryTemplateFile MakeNewTemplate(const WizardChoices& choices);

}  // namespace template_editor
