// Filter sessions around a writer or reader that the caller makes, and that is no registered tool. The
// function that makes it may `Fail`; that is then logged, and no session is left.
#pragma once

#include <functional>

#include "filters/kit/filter.h"

namespace framework {

// Its output counts as open.
int32_t BeginImportSession(tagTOOLSESSION* tool, const char* options,
                           std::function<tagFLTTOINFO(const flt::FilterStartInfo&)> makeWriter,
                           tagFLTSESSION** session);
// The reader has no options, and is the current From filter until the session ends.
int32_t BeginExportSession(tagTOOLSESSION* tool, const char* toName, const char* options,
                           std::function<tagFLTFROMINFO(const flt::FilterStartInfo&)> makeReader,
                           tagFLTSESSION** session);

// Where the codes of a session begin their way: its first chain filter, else its writer.
flt::CodeSink GetChainHead(tagFLTSESSION* session);

}  // namespace framework
