#include "filters/filter_framework_interface.h"
#include "filters/framework/infobase_reader/infobase_reader.h"
#include "filters/framework/pipeline/caller_provided_filters.h"

using framework::infobase::InfobaseReader;

namespace {

// Sends a code to the first filter of the session. Looks this filter up for each code, because chain filters
// can still be loaded after the session has begun.
int32_t SendToChain(void* session, TFCODE code, const void* data, uintptr_t number) {
  return framework::GetChainHead(static_cast<tagFLTSESSION*>(session))(code, data, number);
}

}  // namespace

FLT_READER(Infobase, InfobaseReader)
FLT_FILE_TEST(FromFlt, Infobase, framework::infobase::IsInfobase)

// Users who open an infobase without choosing a filter want to read its text, not the list of its words.
// Therefore, this filter doesn't recognize any files.
FLT_READER(InfobaseTerms, framework::infobase::TermsReader)
FLT_FILE_TEST(FromFlt, InfobaseTerms, [](const flt::FileCall&) { return ISMYFILE_NO; })

int32_t TavFlt_BeginExportSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session) {
  if (!procedure || !context) return TFERR_PARAMETER;
  InfobaseReader* createdReader = nullptr;
  const auto makeReader = [&](flt::FilterStartInfo start) {
    start.next = {SendToChain, start.session};
    auto reader = std::make_unique<InfobaseReader>(start, infobase);
    createdReader = reader.get();
    return flt::MakeFilterInfo(std::move(reader));
  };
  const int32_t result = framework::BeginExportSession(tool, toName, options, std::ref(makeReader), session);
  *procedure = result == 0 ? InfobaseReader::FrTavTxrWrite : nullptr;
  *context = result == 0 ? createdReader : nullptr;
  return result;
}

int32_t TavFlt_FromTavApiToFilterA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                   tagTAV* infobase, TXRPROC* procedure, void** context,
                                   tagFLTSESSION** session) {
  const int32_t result =
      TavFlt_BeginExportSessionA(tool, toName, options, infobase, procedure, context, session);
  if (result == 0) *procedure = InfobaseReader::ProcessManagerToken;
  return result;
}

int32_t TavFlt_ResetExportTav(tagFLTSESSION* session, tagTAV* infobase) {
  if (!session || !session->from) return TFERR_PARAMETER;
  return TavFlt_RequestFromFilter(session, FLTREQUEST_RESET, infobase, 0);
}
