// Printing the panes of a view, and setting up its pages. All views share one choice of printer and paper.
#pragma once

#include "reader/view/view.h"

namespace reader {

// Asks what to print, and prints it. It shows every failure itself; a job that fails or is cancelled leaves
// no file and no sheet.
void PrintDocumentDialog(const tagTAVVIEW& view, const tagDOCUMENTPRINTOPTIONS& options);

struct tagPAGESETUP {
  ZWND document;  // of the infobase whose header and footer are meant
  tagPAGEMARGINS margins;
  int32_t unit;
  bool isEditable;         // header and footer
  const desk::Font* font;  // for the names of styles; may be null
};
// OK changes the margins that the user has edited.
void PageSetupDialog(tagPAGESETUP* setup);

}  // namespace reader
