#include "filters/kit/entry_points.h"

#include "filters/framework/pipeline/hosted.h"
#include "filters/framework/writer/infobase_writer.h"
#include "filters/tavflt.h"

using framework::infobase::InfobaseWriter;

FLT_WRITER(Infobase, InfobaseWriter)

int32_t TavFlt_BeginImportSessionA(tagTOOLSESSION* tool, const char* options, tagTAV* infobase,
                                   TXRPROC procedure, void* context, tagFLTSESSION** session) {
  const auto makeWriter = [&](const flt::FilterStartInfo& start) {
    return flt::MakeFilterInfo(std::make_unique<InfobaseWriter>(start, infobase, procedure, context));
  };
  return framework::BeginImportSession(tool, options, std::ref(makeWriter), session);
}
