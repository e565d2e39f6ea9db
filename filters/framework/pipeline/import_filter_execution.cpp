// Loads From filters (import filters) and reads files with them.
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <utility>

#include "common/ascii_case.h"
#include "filters/framework/pipeline/filter_session.h"
#include "filters/framework/pipeline/preprocessing_of_files.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/kit/entry_point_macros.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/import_target.h"
#include "filters/kit/strings.enu.h"
#include "filters/kit/url_parsing.h"
#include "platform/code_page.h"
#include "platform/error_text.h"
#include "platform/path.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

// Returns the name of a source for messages. If it is a URL with a password, the password is removed.
std::string RemoveUrlPassword(const std::string& source) {
  return source.find("://") == source.npos ? source : flt::WithoutPassword(source);
}

// Reports whether the source is a folder. The link checker stores its results in a folder, and its reader
// creates a report from them. The messages in this report are about other files and must not be attributed to
// the folder.
bool IsReportFolder(const std::string& source) {
  std::error_code unknown;
  return std::filesystem::is_directory(source, unknown);
}

// `number` is the position of the source in the list of sources.
void BeginSource(FilterSession& session, const tagFLTLINK& link, size_t number) {
  const bool isDocument = flt::FltOptGetInt(link.reader.options.get(), "MergeLevels", 0) != 0;
  session.sourceMerger->BeginSource(isDocument, number);
}

// Stores the result of loading a filter or reading a file. A failure normally discards the whole output. It
// doesn't if only an included file has failed, or if the readable part of a damaged source is kept.
void UpdateOutcome(FilterSession& session, int32_t result) {
  session.hasFailed |= result != 0;
  const bool isDamaged = session.outcome == FLTOUTCOME_KEPT_SEPARATELY && result != TFERR_CANCELLED;
  if (result && session.parseDepth < 0 && !isDamaged) session.outcome = FLTOUTCOME_DISCARDED;
}

int32_t LoadReader(FilterSession& session, const char* name, const char* options, tagFLTLINK** out) {
  const auto tool = LoadToolProcedure(session.tool, FLTTYPE_FROM, ToStringView(name), "Init");
  if (!tool) return TFERR_NO_TOOL;
  auto link = std::make_unique<tagFLTLINK>();
  link->session = &session;
  Link<tagFLTFROMINFO>& reader = link->reader;
  reader.name = flt::ToSingleLine(name);
  reader.key = tool->key;
  reader.optionString = ToStringView(options);
  reader.options = flt::OpenOptions(&tool->key, reader.optionString);
  tagFLTFROMINFO info;
  if (const int32_t result = tool->GetAddressAs<FLTFROMINITPROC>()(
          FLT_VERSION, &session, reader.options.get(), reader.name.c_str(), &info))
    return result;
  reader.info = info;
  link->chain.SetLastSink(session.sourceMerger ? session.sourceMerger->GetSink()
                                               : session.openElements.GetSink());
  if (const int32_t result = link->chain.Load(&session, &tool->key, reader.optionString)) return result;
  *out = session.readers.emplace_back(std::move(link)).get();
  return 0;
}

bool ReadsInfobase(const tagFLTLINK& link) {
  return platform::EqualNoCase(std::string_view(link.reader.name).substr(0, 8), "Infobase");
}

// Returns 0, or a platform::FileError if the source file is missing or can't be read. Readers would otherwise
// report that it has the wrong format. Sources that may be a URL or the name of an infobase aren't checked.
int FindFileError(const tagFLTLINK& link, const std::string& path) {
  const bool isFile = !ReadsInfobase(link) && path.find("://") == path.npos &&
                      ReadToolValue(link.session->tool, FLTTYPE_FROM, link.reader.name, "URL") != "1";
  return isFile && access(platform::ToNativePath(path).c_str(), R_OK) != 0 ? platform::ErrorFromErrno(errno)
                                                                           : 0;
}

int32_t CallReader(tagFLTLINK& link, std::string path) {
  const tagFLTFROMINFO& reader = link.reader.info;
  const flt::CodeSink& next = link.chain.GetFirstSink();
  if (!reader.parse) return TFERR_NO_FROM_FILTER;
  const flt::Messages messages(link.session);
  int error = FindFileError(link, path);
  if (error) return messages.FailWithReason(TFERR_NOT_FOUND, messages.FileErrorText(error));
  if (reader.mode != FLTMODE_STREAM)
    return reader.parse(reader.instance, path.data(), next.procedure, next.context);

  const uikit::StreamPtr stream = flt::OpenInputStream(messages, path, &error);
  if (!stream) return messages.FailWithReason(TFERR_NOT_FOUND, messages.FileErrorText(error));
  const int32_t result = reader.parse(reader.instance, stream.get(), next.procedure, next.context);
  // The reader can't distinguish a failed read from the end of the file, so check the stream for errors.
  if (result != 0 || !*stream->GetError()) return result;
  messages.LogText(nullptr, stream->GetError());
  return TFERR_FILE;
}

int32_t TransformAndParse(tagFLTLINK& link, const char* file) {
  tagTOOLSESSION* tool = link.session->tool;
  const Link<tagFLTFROMINFO>& reader = link.reader;
  if (const int32_t answer =
          link.chain.GetFirstSink()(TF_TAV_PATHNAME, reader.name.c_str(), RemoveUrlPassword(file).c_str());
      answer < 0)
    return answer;

  const flt::WatchedFile source(file);
  FileTransformChain transforms(tool, file, link.session->sources);
  const auto attached = ListAttachedTools(tool, FLTTYPE_TRANSFORM, &*reader.key, reader.optionString);
  if (!attached.empty())
    flt::Messages(tool).SetLogSource({.file = GetFilterSession(link.session).currentFile.c_str()});
  const int32_t transformed = transforms.Run(attached);
  if (transformed < 0) return transformed;
  GetFilterSession(link.session).transformedFile = transforms.GetFile();
  const int32_t result = CallReader(link, transforms.GetFile());
  // TF_NONE makes the reader's chain filters send what they have held back. This can't wait until the output
  // is closed, because these filters no longer exist at that point.
  const int32_t flushed = link.chain.IsEmpty() ? 0 : link.chain.GetFirstSink()(TF_NONE);
  transforms.FinishIntermediateFile();
  if (result || flushed < 0) return result ? result : flushed;
  // If a file has changed while it was read, this is an error. Infobases are an exception, because several
  // people can edit them at the same time.
  if (ReadsInfobase(link) || !source.HasChanged()) return 0;
  const flt::Messages messages(tool);
  return messages.FailWithReason(TFERR_FILE, common::FormatPrintf(messages.GetString(msg::kChangedWhileRead),
                                                                  {RemoveUrlPassword(file)}));
}

int32_t Parse(tagFLTLINK& link, const char* file) {
  FilterSession& session = GetFilterSession(link.session);
  const bool isSource = session.parseDepth < 0;
  // An included file must not report its start and end, because the progress bar would jump to 0 and 100
  // percent.
  if (const int32_t result = isSource ? session.progress.BeginFile(RemoveUrlPassword(file).c_str()) : 0)
    return result;
  flt::Messages(session.tool).FltLogMessage(msg::kParsesFile, {RemoveUrlPassword(file)});
  flt::GetInputAndOutputFiles(session.tool).AddReadFile(file);

  // Some readers convert their source to another format, and then call another reader to read the converted
  // file. Messages must still name the source, because the user wouldn't recognize the converted file.
  const bool isConverted = !isSource && !session.isIncluding;
  std::string outerFile = session.currentFile;
  if (!isConverted) session.currentFile = IsReportFolder(file) ? "" : RemoveUrlPassword(file);
  std::string outerTransformedFile = std::exchange(session.transformedFile, {});
  tagFLTLINK* const outer = std::exchange(session.from, &link);
  tagFLTOPTREAD* const outerOptions = std::exchange(session.fromOptions, link.reader.options.get());
  ++session.parseDepth;
  if (isSource) session.openElements.BeginSource(flt::FltOptGetUlNum(session.toOptions, "RecNewRemap", 0));
  const uint64_t elementsBefore = session.openElements.GetBegunCount();
  const int32_t result = flt::CatchExceptions(session.tool, [&] { return TransformAndParse(link, file); });
  if (result && result != TFERR_CANCELLED) session.openElements.EndElementsAfter(elementsBefore);
  --session.parseDepth;
  session.currentFile = std::move(outerFile);
  session.transformedFile = std::move(outerTransformedFile);
  session.from = outer;
  session.fromOptions = outerOptions;
  return result || !isSource ? result : session.progress.EndFile();
}

std::string GetPath(const tagFLTFILELIST& list, const tagFLTFILENODE& node) {
  std::string folder(node.flags & FLTNODE_RELATIVE ? ToStringView(list.directory) : "");
  if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) folder += '/';
  return folder.append(ToStringView(node.file));
}

// Specifies which links the merger changes. This depends on the kinds of all sources.
void RedirectLinks(FilterSession& session, const tagFLTFILELIST& list) {
  std::vector<SourceLinkRedirector::Source> sources;
  for (const tagFLTFILENODE* node = list.first; node; node = node->next) {
    const std::string tool = common::ToAsciiLower(ToStringView(node->tool));
    const bool isDocument = !tool.starts_with("infobase") && !tool.starts_with("brixa");
    sources.push_back({GetPath(list, *node), isDocument, tool.starts_with("html")});
  }
  session.sourceMerger->RedirectLinks(sources, session.outputName, session.kind == FLTSESSION_IMPORT);
}

bool UseSameReader(const tagFLTFILENODE& a, const tagFLTFILENODE& b) {
  return platform::EqualNoCase(ToStringView(a.tool), ToStringView(b.tool)) &&
         ToStringView(a.options) == ToStringView(b.options);
}

int32_t ParseList(FilterSession& session, const tagFLTFILELIST& list) {
  size_t count = 0, index = 0;
  for (const tagFLTFILENODE* node = list.first; node; node = node->next) ++count;
  session.sourceMerger.emplace(session.openElements.GetSink());
  RedirectLinks(session, list);
  if (count > 1) {
    for (const tagFLTFILENODE* node = list.first; node; node = node->next)
      session.sources.push_back({std::string(ToStringView(node->tool)), GetPath(list, *node)});
  }

  std::unique_ptr<tagFLTLINK, void (*)(tagFLTLINK*)> link(nullptr, TavFlt_UnloadFromFilter);
  int32_t result = 0;
  bool parsedAny = false;
  for (const tagFLTFILENODE* node = list.first; node; node = node->next) {
    session.progress.SetFileIndex(index, count);
    if (!link) {
      tagFLTLINK* loaded = nullptr;
      result = TavFlt_LoadFromFilterA(&session, node->tool, node->options, &loaded);
      link.reset(loaded);
    }
    if (link) BeginSource(session, *link, index);
    ++index;
    if (link) result = TavFlt_ParseFileA(link.get(), GetPath(list, *node).c_str());
    if (link && result == 0 && session.openElements.IsSourceEmpty() &&
        !IsReportFolder(GetPath(list, *node))) {
      flt::Messages(session.tool).FltLogMessage(msg::kNoText, {RemoveUrlPassword(GetPath(list, *node))});
    } else if (result == 0 && count > 1 && session.sourceMerger->LacksHeadings() && session.chain.IsEmpty()) {
      flt::Messages(session.tool).FltLogMessage(msg::kNoHeadings, {RemoveUrlPassword(GetPath(list, *node))});
    }
    if (result == TFERR_CANCELLED) return result;
    if (session.output.splitFailure) return session.output.splitFailure;
    parsedAny |= result == 0;
    if (result || !node->next || !UseSameReader(*node, *node->next)) link.reset();
  }
  return parsedAny ? 0 : result;
}

}  // namespace
}  // namespace framework

int32_t TavFlt_LoadFromFilterA(tagFLTSESSION* session, const char* name, const char* options,
                               tagFLTLINK** link) {
  if (!link) return TFERR_PARAMETER;
  *link = nullptr;
  return RunEntryPoint(session, [&] {
    const Operation operation(session->tool);
    const int32_t result = LoadReader(GetFilterSession(session), name, options, link);
    UpdateOutcome(GetFilterSession(session), result);
    return operation.LogIfFailed(result, msg::kCannotStartReader, ToStringView(name));
  });
}

void TavFlt_UnloadFromFilter(tagFLTLINK* link) {
  if (!link) return;
  tagFLTSESSION* session = link->session;
  RunEntryPoint(session, [&] {
    LogUnload(session->tool, FLTTYPE_FROM, link->reader.name);
    return 0;
  });
  std::erase_if(GetFilterSession(session).readers, [&](const auto& loaded) { return loaded.get() == link; });
}

int32_t TavFlt_ParseFileA(tagFLTLINK* link, const char* file) {
  if (!link || !file) return TFERR_PARAMETER;
  return RunEntryPoint(link->session, [&] {
    FilterSession& session = GetFilterSession(link->session);
    const Operation operation(session.tool);
    const int32_t result = Parse(*link, file);
    UpdateOutcome(session, result);
    session.lastOperation = operation;
    return session.lastOperationResult =
               operation.LogIfFailed(result, msg::kCannotParseFile, RemoveUrlPassword(file));
  });
}

int32_t TavFlt_ImportFileA(tagFLTSESSION* session, const char* name, const char* file) {
  return RunEntryPoint(session, [&] {
    FilterSession& own = GetFilterSession(session);
    const auto target = flt::ImportTarget{flt::FltOptGetInt(own.toOptions, "Target", 0)};
    const bool hasText = own.parseDepth < 0 && target >= flt::ImportTarget::kFewWords;
    if (hasText) {
      own.sourceMerger.emplace(own.openElements.GetSink()).KeepExistingText();
      if (const int32_t first = flt::FltOptGetInt(own.toOptions, "Depth", 0); first > 0)
        own.sourceMerger->UseInfobaseLevels(static_cast<size_t>(first - 1));
    }
    tagFLTLINK* link = nullptr;
    int32_t result = TavFlt_LoadFromFilterA(session, name, nullptr, &link);
    if (hasText && link) BeginSource(own, *link, 0);
    if (result == 0) result = TavFlt_ParseFileA(link, file);
    TavFlt_UnloadFromFilter(link);
    if (hasText) own.sourceMerger.reset();
    return result;
  });
}

int32_t TavFlt_ParseFileListA(tagFLTSESSION* session, const tagFLTFILELIST* list) {
  if (!session || !list) return TFERR_PARAMETER;
  session->tool->listKind = list->kind;
  const int32_t result = RunEntryPoint(session, [&] { return ParseList(GetFilterSession(session), *list); });
  if (result == 0) session->outcome = FLTOUTCOME_REPLACES_OLD;
  GetFilterSession(session).sourceMerger.reset();
  session->sources.clear();
  session->documents.clear();
  session->tool->listKind = STEPIO_NONE;
  GetFilterSession(session).progress.SetFileIndex(0, 1);
  return result;
}
