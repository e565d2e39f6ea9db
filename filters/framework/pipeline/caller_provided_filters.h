// Filter sessions in which the caller provides the writer or reader instead of a registered tool. The caller
// passes a function that creates this filter. If the function throws an error with `flt::Fail`, the error is
// logged, and no session begins.
#pragma once

#include <functional>

#include "filters/kit/filter.h"

namespace framework {

// Begins an import that sends all codes to the writer that `makeWriter` returns. The output of this writer is
// open from the start, so the caller must not open one.
int32_t BeginImportSession(tagTOOLSESSION* tool, const char* options,
                           std::function<tagFLTTOINFO(const flt::FilterStartInfo&)> makeWriter,
                           tagFLTSESSION** session);
// Begins an export to the registered To filter (export filter) `toName`. The reader that `makeReader` returns
// has no options. It is the session's current From filter until the session ends.
int32_t BeginExportSession(tagTOOLSESSION* tool, const char* toName, const char* options,
                           std::function<tagFLTFROMINFO(const flt::FilterStartInfo&)> makeReader,
                           tagFLTSESSION** session);

// Returns the filter that receives the session's codes first. If the session has no chain filters, this is
// the writer.
flt::CodeSink GetChainHead(tagFLTSESSION* session);

}  // namespace framework
