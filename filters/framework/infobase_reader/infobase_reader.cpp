/*
 * Sends the records of an infobase on to the next filter, in one of two ways. `Parse` opens a
 * file, lets `SendRecords` attach an exporter and walk through the view, and then closes the
 * infobase. Otherwise the caller supplies an open infobase and passes tokens to the static
 * procedures, while `Request` marks the beginning and the end of the output. Both ways share
 * `reader_`, which is empty until `Attach` creates it; before that, tokens and requests get an
 * error code.
 */
#include "filters/framework/infobase_reader/infobase_reader.h"

#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/infobase_opening.h"

namespace framework::infobase {
namespace {

constexpr const char* kAllRecords = "[Include:[universe] [fulltext]]";

}  // namespace

InfobaseReader::InfobaseReader(const flt::FilterStartInfo& start)
    : CFromFilter(start), host_(start.session), options_(start.session->toOptions, start.options) {
  if (!Tool()->manager) flt::Fail(TFERR_NO_MANAGER);
}

// Only `Parse` closes an infobase, so the one passed in here remains open. The empty walk has no
// path, and so `Attach` leaves the log source alone.
InfobaseReader::InfobaseReader(const flt::FilterStartInfo& start, tagTAV* infobase)
    : CFromFilter(start), host_(start.session), options_(start.session->toOptions, nullptr) {
  Attach(infobase, {});
}

int32_t InfobaseReader::Parse(const std::string& path) {
  auto options = flt::NewRecord<tagTAVOPENOPTIONSA>();
  options.access = options.fixedAccess = 1;  // read-only, and never reopened for writing
  tagTAV* infobase = nullptr;
  if (flt::OpenInfobase(Tool()->manager, path, GetPassPhrase(), options, &infobase) != TAV_OK)
    return host_.LogFailure(TFERR_NOT_FOUND, msg::kCannotParseFile, path);
  // `SendRecords` can throw, but the infobase must still be closed below. So exceptions are turned
  // into a result here.
  const int32_t result = flt::CatchExceptions(Tool(), [&] { return SendRecords(infobase, path); });
  // The exporter was created with a pointer to this infobase, so it must go before the infobase is
  // closed.
  reader_.reset();
  Tav_CloseInfobase(infobase);  // this also closes the binder that `SendRecords` has created
  return result;
}

int32_t InfobaseReader::GetPositionInfo(tagFLTPOSINFO* position) {
  const tagFLTPOSINFO* const current = reader_ ? reader_->GetPosition() : nullptr;
  if (!current) return TFERR_NOT_HANDLED;
  *position = *current;
  return 0;
}

int32_t InfobaseReader::Request(FLTREQUEST request, void* data, uintptr_t) {
  if (!reader_) return TFERR_NOT_HANDLED;
  switch (request) {
    case FLTREQUEST_OUTPUT_OPENED: {
      const int32_t result = reader_->BeginOutput();
      // In an export, the calling program reads the records itself, and then decides what happens to the
      // output. This outcome tells the program that the output is incomplete.
      if (Session()->kind == FLTSESSION_EXPORT && reader_->LacksDefinitions())
        Session()->outcome = FLTOUTCOME_KEPT_SEPARATELY;
      return result;
    }
    case FLTREQUEST_OUTPUT_CLOSING:
      return reader_->EndOutput();
    case FLTREQUEST_RESEND_DEFINITIONS:
      return reader_->ResendDefinitions();
    case FLTREQUEST_RESET:
      // `data` is the next open infobase. `Attach` replaces the exporter, so nothing that the
      // previous one has collected remains. A null pointer makes `Attach` throw.
      if (Session()->kind != FLTSESSION_EXPORT) return TFERR_NOT_HANDLED;
      Attach(static_cast<tagTAV*>(data), {});
      return 0;
    default:
      return TFERR_NOT_HANDLED;
  }
}

int InfobaseReader::FrTavTxrWrite(void* self, uint32_t token, uintptr_t firstArgument,
                                  uintptr_t secondArgument) {
  std::optional<RecordExporter>& reader = static_cast<InfobaseReader*>(self)->reader_;
  return reader ? reader->ProcessToken(token, firstArgument, secondArgument) : TFERR_NOT_INITIALIZED;
}

int InfobaseReader::ProcessManagerToken(void* self, uint32_t token, uintptr_t firstArgument,
                                        uintptr_t secondArgument) {
  // The two conventions are opposite: the exporter reports success as 0, whereas the manager stops
  // at 0.
  return FrTavTxrWrite(self, token, firstArgument, secondArgument) == 0;
}

int32_t InfobaseReader::SendRecords(tagTAV* infobase, const std::string& path) {
  tagTAVPAGE* page = nullptr;
  tagTAVBINDER* binder = nullptr;
  auto count = flt::NewRecord<tagTAVCOUNT>();
  if (Tav_CreateBinderA(infobase, nullptr, 1, &kAllRecords, &page, &binder) != TAV_OK ||
      Tav_GetCount(page, &count) != TAV_OK)
    return host_.LogFailure(TFERR_GENERAL, msg::kManagerFailure);

  Attach(infobase, {path, count.view, !Session()->resendsDefinitions});
  flt::Check(reader_->BeginOutput());
  const auto read = [&](uint32_t first, uint32_t records) {
    return Tav_ReadPageRecordsA(page, first, records, ProcessManagerToken, this) == TAV_OK;
  };
  int32_t failure = 0;
  // An empty view isn't read at all. If the exporter itself has failed, the manager stopped only
  // because `ProcessManagerToken` returned 0, so there is no manager error to log and nothing to
  // recover.
  if (count.view > 0 && !read(0, count.view) && !reader_->HasFailed()) {
    failure = host_.LogFailure(TFERR_GENERAL, msg::kManagerFailure);
    // The manager stops at a damaged record. So read the remaining records one by one, and skip those that
    // are damaged.
    if (reader_->HasRecord()) reader_->ProcessToken(TXR_RECORD_BREAK, 0, 0);
    // Positions count from 0, so the last one is `count.view - 1`. Each record is a separate read
    // here, and only a successful read is followed by a record break.
    for (uint32_t next = reader_->Start().record; next < count.view && !reader_->HasFailed(); ++next)
      if (read(next, 1)) reader_->ProcessToken(TXR_RECORD_BREAK, 0, 0);
  }
  flt::Check(reader_->EndOutput());
  if (reader_->LacksDefinitions()) failure = TFERR_GENERAL;
  // The outcome changes only if the walk has got past position 0. After an earlier failure there
  // is no partial output worth reporting.
  if (failure && reader_->Start().record > 0) Session()->outcome = FLTOUTCOME_KEPT_SEPARATELY;
  return failure;
}

void InfobaseReader::Attach(tagTAV* infobase, RecordExporter::Walk recordWalk) {
  if (!infobase) flt::Fail(TFERR_PARAMETER);
  // This must be determined before `recordWalk` is moved into the exporter, which may leave the
  // path empty.
  const bool hasPath = !recordWalk.path.empty();
  flt::Check(reader_.emplace(host_, infobase, options_, Next(), std::move(recordWalk)).CheckPermission());
  if (hasPath) SetLogSource(reader_->Start());
}

std::string InfobaseReader::GetPassPhrase() const {
  const std::string passPhrase = flt::FltOptGetStr(Options(), flt::kPassPhraseOption);
  // The option takes precedence. The build's pass phrase is used only if the option is empty and
  // the tool's list is itself an infobase with build information.
  const bool isFromBuild = Tool()->listKind == STEPIO_INFOBASE && Tool()->buildInfo;
  return passPhrase.empty() && isFromBuild ? Tool()->buildInfo->passPhrase : passPhrase;
}

int32_t TermsReader::SendRecords(tagTAV* infobase, const std::string& path) {
  // The words below bypass the exporter. Attaching it still performs the permission check, which
  // throws before a word is sent.
  Attach(infobase, {path});
  Send(TF_RECORD_NEW);
  tagTAVITERATOR* terms = nullptr;
  int32_t result = Tav_CreateTermIteratorA(infobase, "*", &terms);
  if (result == TAV_OK) {
    result = VisitNames(terms, [&](const char* term) {
      SendText(term);
      Send(TF_END_LINE);
      return true;
    });
  }
  return result == TAV_OK ? 0 : host_.LogFailure(TFERR_GENERAL, msg::kCannotParseFile, path);
}

ISMYFILE IsInfobase(const flt::FileCall& call) {
  if (call.tool && call.tool->manager)
    return Tav_GetFileVersionA(call.tool->manager, call.file.c_str()) != 0 ? ISMYFILE_YES : ISMYFILE_NO;
  // Without a manager, a temporary session is needed. `Tav_Terminate` must balance this call even
  // if no session can be created; the version then stays 0 and the answer is no.
  if (Tav_Initialize(0) != TAV_OK) return ISMYFILE_NO;
  uint32_t version = 0;
  if (tagTAVSESSION* session = nullptr; Tav_CreateSession(&session) == TAV_OK) {
    version = Tav_GetFileVersionA(session, call.file.c_str());
    Tav_DestroySession(session);
  }
  Tav_Terminate();
  return version != 0 ? ISMYFILE_YES : ISMYFILE_NO;
}

}  // namespace framework::infobase
