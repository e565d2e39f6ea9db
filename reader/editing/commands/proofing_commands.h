// The Spelling and Replace commands, which search the text word by word.
#pragma once

#include "reader/editing/commands/active_document_lookup.h"

namespace reader {

EXECUTE_PROC(Doc_DoSpellCheck);
EXECUTE_PROC(Doc_DoReplace);

}  // namespace reader
