// The dialogs for printing and for page setup. All views use the same printer and paper.
#pragma once

#include "reader/view/infobase_view.h"

namespace reader {

// Asks the user what to print, and prints it. Displays all error messages. If printing fails or is canceled,
// no file is left and no page is printed.
void PrintDocumentDialog(const tagTAVVIEW& view, const tagDOCUMENTPRINTOPTIONS& options);

struct tagPAGESETUP {
  ZWND document;  // its infobase contains the header and footer
  tagPAGEMARGINS margins;
  int32_t unit;
  bool isEditable;         // whether the user may change the header and footer
  const desk::Font* font;  // for the names of styles; can be null
};
// If the user clicks OK, updates the margins that the user has changed.
void PageSetupDialog(tagPAGESETUP* setup);

}  // namespace reader
