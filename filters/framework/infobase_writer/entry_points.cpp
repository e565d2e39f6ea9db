/*
 * Connects InfobaseWriter to the filter framework, once as a registered writer and once through an
 * import session for a caller that has the infobase open.
 */
#include "filters/kit/entry_point_macros.h"

#include "filters/filter_framework_interface.h"
#include "filters/framework/infobase_writer/infobase_writer.h"
#include "filters/framework/pipeline/caller_provided_filters.h"

using framework::infobase::InfobaseWriter;

FLT_WRITER(Infobase, InfobaseWriter)

int32_t TavFlt_BeginImportSessionA(tagTOOLSESSION* tool, const char* options, tagTAV* infobase,
                                   TXRPROC procedure, void* context, tagFLTSESSION** session) {
  const auto makeWriter = [&](const flt::FilterStartInfo& start) {
    return flt::MakeFilterInfo(std::make_unique<InfobaseWriter>(start, infobase, procedure, context));
  };
  // `std::ref` passes the local lambda without copying it, so the reference is valid only during
  // this call.
  return framework::BeginImportSession(tool, options, std::ref(makeWriter), session);
}
