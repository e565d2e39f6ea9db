/*
 * Starts and ends filter sessions, receives codes for the session itself, and adds file positions
 * to log messages. Import, export and conversion sessions share `BeginSession`, which builds the
 * session, runs a callback that connects the filters, and hands the session over only if this
 * succeeds. The order is essential: the writer is connected first, then chain filters are loaded,
 * then a reader is made, because each is started with the sink of the one that follows it in the
 * pipeline. Without a writer, the chain ends in `ReceiveCode`, which handles status updates and
 * included files.
 */
#include "filters/framework/pipeline/filter_session.h"

#include "filters/framework/pipeline/caller_provided_filters.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/entry_point_macros.h"
#include "filters/kit/file_overwrite_protection.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

// Reads a file that another file includes. Errors are returned as positive numbers, because a negative result
// would end the import of the outer file as well. Only TFERR_CANCELLED stays negative, so that the whole run
// ends.
int32_t IncludeFile(FilterSession& session, const char* filter, const char* file) {
  // While this is set, `HandleCode` refuses further include codes. An included file therefore
  // can't include others, and a file that includes itself doesn't cause endless recursion.
  session.isIncluding = true;
  const int32_t result = TavFlt_ImportFileA(&session, filter, file);
  session.isIncluding = false;
  return result < 0 && result != TFERR_CANCELLED ? -result : result;
}

int32_t HandleCode(FilterSession& session, const flt::Code& code) {
  // This comes before the check of `isIncluding`, so that progress is still reported, and the user
  // can still cancel, while an included file is read.
  if (code.code == TF_STATUS_UPDATE)
    return session.progress.Update(code.DataAs<tagFLTPOSINFO>(), code.number, session.statusInterval);
  if (session.isIncluding) return TFERR_NOT_HANDLED;
  switch (code.code) {
    case TF_INCLUDE_DEF:
      return IncludeFile(session, "BrixaStyleSheet", code.DataAs<char>());
    case TF_INCLUDE_TMF:
      return IncludeFile(session, "BrixaFlatFile", code.DataAs<char>());
    case TF_INCLUDE_FILE:
      return IncludeFile(session, code.DataAs<char>(), code.NumberAs<const char>());
    // These two cases only log what gets lost. They still end in TFERR_NOT_HANDLED, so the sender
    // learns that nothing was done with the code.
    case TFX_CUSTOM_LINK:
      flt::Messages(&session).FltLogMessage(msg::kUnconvertedLink, {code.Name()});
      break;
    case TFX_EXTENSION:
      flt::Messages(&session).FltLogMessage(msg::kUnconvertedExtension, {code.Name()});
      break;
    default:
      break;
  }
  return TFERR_NOT_HANDLED;
}

int32_t ReceiveCode(void* context, TFCODE code, const void* data, uintptr_t number) {
  auto* session = static_cast<tagFLTSESSION*>(context);
  return RunEntryPoint(session, [&] { return HandleCode(GetFilterSession(session), {code, data, number}); });
}

// The link is stored in the session before the writer starts, because the writer and `toOptions`
// use the options that it owns.
Link<tagFLTTOINFO>& BeginWriter(FilterSession& session, const uikit::Key* key, const char* options) {
  session.writer = std::make_unique<Link<tagFLTTOINFO>>();
  session.writer->optionString = ToStringView(options);
  session.writer->options = flt::OpenOptions(key, ToStringView(options));
  session.toOptions = session.writer->options.get();
  return *session.writer;
}

// Must run before chain filters are loaded. `SetLastSink` replaces the head of the chain, so
// filters that were already loaded would no longer receive codes.
void ConnectWriter(FilterSession& session, const tagFLTTOINFO& info) {
  session.writer->info = info;
  session.chain.SetLastSink({info.write, info.instance});
}

int32_t LoadWriter(FilterSession& session, const char* name, const char* options) {
  // Without a name, the session has no writer, and the chain keeps the session's own sink as its
  // end.
  if (ToStringView(name).empty()) return 0;
  const auto tool = LoadToolProcedure(session.tool, FLTTYPE_TO, name, "Init");
  if (!tool) return TFERR_NO_TOOL;
  Link<tagFLTTOINFO>& writer = BeginWriter(session, &tool->key, options);
  session.toName = writer.name = flt::ToSingleLine(name);
  // A local variable, so that a failed Init leaves nothing in the link, whose destructor would
  // otherwise call the `end` that Init may have stored.
  tagFLTTOINFO info;
  if (const int32_t result = tool->GetAddressAs<FLTTOINITPROC>()(FLT_VERSION, &session, writer.options.get(),
                                                                 writer.name.c_str(), &info))
    return result;
  // Set only after Init has succeeded, because the destructor of the session logs the unloading of
  // a writer that has a key.
  writer.key = tool->key;
  ConnectWriter(session, info);
  return session.chain.Load(&session, &tool->key, writer.optionString);
}

template <typename Load>
int32_t BeginSession(tagTOOLSESSION* tool, FLTSESSIONKIND kind, const char* toName, tagFLTSESSION** out,
                     Load load) {
  if (!out) return TFERR_PARAMETER;
  *out = nullptr;
  return RunEntryPoint(tool, [&] {
    const Operation operation(tool);
    // The recorded files are carried over from earlier work only if `askUser` is set. Otherwise,
    // the session starts with an empty record.
    if (flt::InputAndOutputFiles& files = flt::GetInputAndOutputFiles(tool); !files.askUser) files = {};
    auto session = std::make_unique<FilterSession>(tool, kind);
    // Exceptions are caught here as well as in `RunEntryPoint`, so that they become a result that
    // is logged with the writer's name. The session is then destroyed, and `*out` stays null.
    if (const int32_t result = flt::CatchExceptions(tool, [&] { return load(*session); }))
      return operation.LogIfFailed(result, msg::kCannotStartWriter, ToStringView(toName));
    *out = session.release();
    return 0;
  });
}

}  // namespace

FilterSession::FilterSession(tagTOOLSESSION* toolSession, FLTSESSIONKIND sessionKind)
    : progress(toolSession), lastOperation(toolSession) {
  kind = sessionKind;
  tool = toolSession;
  draft = &output.draft;
  log = TavFlt_FltLogMessageA;
  // `ReceiveCode` casts the context back to `tagFLTSESSION*`, so exactly this pointer type must be
  // stored. Like `draft`, it points into this object, which therefore must not be moved.
  sink = {ReceiveCode, static_cast<tagFLTSESSION*>(this)};
  statusInterval = static_cast<uint32_t>(tool->tools.ReadNumber("mSecMin").value_or(statusInterval));
  chain.SetLastSink(sink);
}

FilterSession::~FilterSession() {
  // The output is closed here, in the body, because the writer and the chain are destroyed only
  // afterward.
  if (kind == FLTSESSION_IMPORT && output.isOpen) TavFlt_CloseOutputFile(this);
  // Filters may still log messages or send requests while they end. With no current reader,
  // `TavFlt_RequestFromFilter` answers TFERR_NOT_HANDLED instead of calling a reader that is being
  // destroyed.
  from = nullptr;
  // An exception that left the destructor would end the program.
  flt::CatchExceptions(tool, [&] {
    for (const auto& link : readers)
      flt::Messages(tool).FltLogMessage(msg::kToolNotUnloaded,
                                        {GetTypeName(tool, FLTTYPE_FROM), link->reader.name});
    if (writer && writer->key) LogUnload(tool, FLTTYPE_TO, writer->name);
    return 0;
  });
}

void LogUnload(tagTOOLSESSION* tool, std::string_view toolType, std::string_view toolName) {
  flt::Messages(tool).FltLogMessage(msg::kToolUnloaded,
                                    {GetTypeName(tool, toolType), GetDisplayName(tool, toolType, toolName)});
}

int32_t BeginImportSession(tagTOOLSESSION* tool, const char* options,
                           std::function<tagFLTTOINFO(const flt::FilterStartInfo&)> makeWriter,
                           tagFLTSESSION** out) {
  return BeginSession(tool, FLTSESSION_IMPORT, "Infobase", out, [&](FilterSession& session) {
    BeginWriter(session, nullptr, options);
    ConnectWriter(session, makeWriter({&session, session.toOptions}));
    // Set only after `makeWriter` has succeeded. Otherwise, the destructor would try to close an
    // output that has no writer.
    session.output.isOpen = true;
    return 0;
  });
}

int32_t BeginExportSession(tagTOOLSESSION* tool, const char* toName, const char* options,
                           std::function<tagFLTFROMINFO(const flt::FilterStartInfo&)> makeReader,
                           tagFLTSESSION** out) {
  return BeginSession(tool, FLTSESSION_EXPORT, toName, out, [&](FilterSession& session) {
    if (const int32_t result = LoadWriter(session, toName, options)) return result;
    session.ownReader = std::make_unique<tagFLTLINK>();
    Link<tagFLTFROMINFO>& reader = session.ownReader->reader;
    reader.name = "FrTav";
    // The reader gets the first sink of the chain as it is now, so the writer's chain filters must
    // already be loaded.
    reader.info = makeReader({&session, nullptr, reader.name, session.chain.GetFirstSink()});
    session.from = session.ownReader.get();
    return 0;
  });
}

// Returns a copy. After more chain filters have been loaded, callers must get the sink again, or
// their codes bypass the new filters.
flt::CodeSink GetChainHead(tagFLTSESSION* session) {
  return GetFilterSession(session).chain.GetFirstSink();
}

}  // namespace framework

int32_t TavFlt_BeginConversionSessionA(tagTOOLSESSION* tool, const char* toName, const char* options,
                                       tagFLTSESSION** out) {
  return BeginSession(tool, FLTSESSION_CONVERSION, toName, out,
                      [&](FilterSession& session) { return LoadWriter(session, toName, options); });
}

void TavFlt_EndFilterSession(tagFLTSESSION* session) {
  // The cast makes the destructor of `FilterSession` run, which ends the filters. Null is allowed
  // and does nothing.
  delete static_cast<FilterSession*>(session);
}

int32_t TavFlt_LoadChainFiltersA(tagFLTSESSION* session, const char* type, const char* name,
                                 const char* options) {
  return RunEntryPoint(session, [&] {
    const auto key = FindToolKey(session->tool, ToStringView(type), ToStringView(name));
    // New filters are placed before those already loaded. If the chain holds A and this call loads
    // B and C, codes pass through C, B, A and then the writer.
    return GetFilterSession(session).chain.Load(session, key ? &*key : nullptr, ToStringView(options));
  });
}

int32_t TavFlt_RequestFromFilter(tagFLTSESSION* session, FLTREQUEST request, void* data, uintptr_t number) {
  if (!session) return TFERR_PARAMETER;
  const tagFLTFROMINFO* reader = session->from ? &session->from->reader.info : nullptr;
  return reader && reader->request ? reader->request(reader->instance, request, data, number)
                                   : TFERR_NOT_HANDLED;
}

void TavFlt_FltLogMessageA(tagFLTSESSION* session, const tagFLTPOSINFO* position, const char* text,
                           uintptr_t first, uintptr_t second) {
  if (!session) return;
  const flt::ParsedMessage message = flt::ParseMessage(ToStringView(text));
  tagFLTPOSINFO located;
  if (position) {
    // The file name may be replaced below, so this works on a copy and leaves the caller's
    // position unchanged.
    located = *position;
  } else if (message.HasFlag('P') &&
             TavFlt_RequestFromFilter(session, FLTREQUEST_POSITION, &located, 0) == 0) {
    position = &located;
  }
  // Errors and warnings must name their file. Otherwise, the log would attribute them to the file that was
  // named last.
  const FilterSession& own = GetFilterSession(session);
  // This relies on the numeric order of the message types: all values from FLTLOG_FAILURE to
  // FLTLOG_WARNING count as problems.
  const bool isProblem = message.type >= FLTLOG_FAILURE && message.type <= FLTLOG_WARNING;
  // An empty name must be tested separately below, because it would equal an empty
  // `transformedFile`. For example, if "a.doc" was converted to "t.tmp", a warning without a file
  // or with "t.tmp" names "a.doc", but a purely informative message without a file stays as it is.
  const std::string_view file = ToStringView(located.file);
  // If transforms have converted the file, the message names an intermediate file, which the user wouldn't
  // recognize. Replace it with the original file.
  if ((file.empty() ? isProblem : file == own.transformedFile) && !own.currentFile.empty()) {
    located.file = own.currentFile.c_str();
    position = &located;
  }
  TavFlt_LogMessageA(session->tool, position, text, first, second);
}

void TavFlt_RegisterFltStatusCallBackA(tagFLTSESSION* session, FLTSTATUSPROC callback, void* context) {
  if (session) GetFilterSession(session).progress.SetCallback(callback, context);
}

// Returns 1 only if the reader has supplied a position. The final comparison turns errors, such as
// a null session, into 0. `filterName` needs room for FLT_NAME_SIZE characters and is filled even
// if there is no position, whereas `text` then stays unchanged.
int32_t TavFlt_GetFromPosInfoA(tagFLTSESSION* session, tagFLTPOSINFO* position, char* text, uint32_t textSize,
                               char* filterName) {
  return RunEntryPoint(session, [&] {
           if (filterName)
             flt::FltStrNCopy(filterName, session->from ? session->from->reader.name : "", FLT_NAME_SIZE);
           if (!position || TavFlt_RequestFromFilter(session, FLTREQUEST_POSITION, position, 0) != 0)
             return 0;
           if (text) flt::FltStrNCopy(text, flt::GetPosInfoStr(*position), textSize);
           return 1;
         }) == 1;
}
