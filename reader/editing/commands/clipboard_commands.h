// The commands that move text between the document and the clipboard.
#pragma once

#include "reader/view/command_procedure.h"

namespace reader {

EXECUTE_PROC(Doc_DoCopy);
UPDATE_PROC(Doc_DoCopyUI);

}  // namespace reader
