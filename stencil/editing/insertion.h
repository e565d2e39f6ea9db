// New controls: from the palette, and those that a new template starts with.
#pragma once

#include <set>

#include "stencil/editing/editor.h"

namespace stencil {

// Edit boxes, check boxes and radio buttons, which the query names by their numbers.
bool IsVariable(Kind kind);

// The number for one more of these: that behind the largest, or else the lowest that is free. None when the
// template can't have another.
std::optional<uint16_t> GetNextID(const Editor& editor, Kind kind);

// Its place in tab order: before the buttons that end the dialog, when they come last.
size_t GetInsertPosition(const Editor& editor, Kind kind);

bool IsToolEnabled(const Editor& editor, Kind kind);

// Adds a control in the place of the band, or of the usual size at the corner of a narrow or flat one, and
// selects it. False when the template can't have another.
bool InsertControl(Editor& editor, Kind kind, const ZRECT& band);
// The same in the first place where it covers nothing, for somebody without a mouse.
bool InsertControl(Editor& editor, Kind kind);

struct WizardChoices {
  std::string caption, query, help;
  std::set<Kind> controls;  // besides a text, an edit box, OK and Cancel
};

// What a template starts with, in the user's language.
templates::TemplateFile MakeNewTemplate();
templates::TemplateFile MakeNewTemplate(const WizardChoices& choices);

}  // namespace stencil
