#include "filters/html/reading/web_page_importer.h"

#include <filesystem>

#include "filters/framework/option_pages/filter_dialog_library_interface.h"
#include "filters/html/html.enu.h"
#include "filters/html/reading/existing_page_finder.h"
#include "filters/html/syntax/character_classes.h"
#include "filters/html/syntax/page_encoding.h"
#include "filters/html/web/content_types.h"
#include "filters/kit/url_parsing.h"
#include "platform/code_page.h"
#include "platform/dynamic_library_loading.h"
#include "platform/file.h"
#include "platform/path.h"

namespace html {
namespace {

namespace fs = std::filesystem;

std::string GetType(const RetrievedItem& item) {
  return item.contentType.empty() ? GuessContentType(item.address, item.head) : item.contentType;
}

void WriteLink(Run& run, CUrl& document, const Link& link, std::string_view text) {
  Anchors(run.flow, run.urls, run.site, document).AddStartDestination();
  run.flow.BeginLink(link);
  run.flow.Text(ToInfobaseText(text));
}

// Returns a safe file name for a copy of a downloaded file. The server has chosen the name, so it must not
// contain a path or begin with a dot, which would hide the file.
std::string NameOfCopy(const Url& address) {
  std::string name = address.GetLastSegment();
  std::erase_if(name, [](char c) { return IsControl(c) || c == '"'; });
  return name.erase(0, name.find_first_not_of('.'));
}

bool CopyAsNewFile(const std::string& from, const std::string& to) {
  std::error_code error;
  if (fs::exists(fs::symlink_status(to, error))) return false;
  const int failure = flt::CopyFile(from, to, platform::kOpenCreateNew);
  if (failure && failure != platform::kFileExists) fs::remove(to, error);
  return !failure;
}

std::string Escaped(std::string_view text) {
  std::string escaped;
  for (const char c : text) {
    if (c == '<')
      escaped += "&lt;";
    else if (c == '&')
      escaped += "&amp;";
    else
      escaped += c;
  }
  return escaped;
}

// Converts plain text to a page. Line breaks are kept, and each paragraph becomes a record.
std::string TextAsPage(std::string text) {
  std::string page;
  std::erase(text, '\r');
  bool isInParagraph = false;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view line = TakeUntil(rest, "\n");
    const bool isBlank = Trim(line).empty();
    if (!isBlank) page += (isInParagraph ? "\n" : "<pre>") + Escaped(line);
    if (isBlank && isInParagraph) page += "</pre>";
    isInParagraph = !isBlank;
  }
  return page;
}

}  // namespace

bool IsAddress(std::string_view name) {
  return std::ranges::any_of(std::array{"http://", "https://", "ftp://", "file://", "gopher://"},
                             [&](const char* start) { return StartsWithIgnoringCase(name, start); });
}

// If the file name is a symbolic link, relative addresses in the page refer to the folder of the link, not to
// the folder of its target.
std::optional<Url> ToAddress(const std::string& name) {
  if (IsAddress(name)) return Url::Parse(name);
  const std::string given = platform::GetDir(name);
  std::string folder;
  if (!platform::GetFullPath(given.empty() ? "." : given, &folder)) return std::nullopt;
  return Url::FromFilePath(folder + '/' + platform::GetFileName(name));
}

int32_t HTMLFromFilter::GetPositionInfo(tagFLTPOSINFO* position) {
  *position = {.kind = FLTPOS_TEXT};
  return 0;
}

int32_t HTMLFromFilter::Parse(const std::string& given) {
  std::string name = given;
  if (options_.source == ReaderOptions::kUnsupported)
    return FailWithReason(TFERR_GENERAL, GetString(msg::kSourceNotSupported));
  if (const int32_t result = options_.source == ReaderOptions::kAsked ? GetRemoteFileName(&name) : 0)
    return result;
  const int32_t result = flt::CatchExceptions(Tool(), [&] {
    try {
      return ImportSource(name);
    } catch (IdFailure) {
      FltLogMessage(msg::kNoIdForUrl);
      return int32_t{TFERR_GENERAL};
    }
  });
  retrieval_.RemoveFiles();
  return result;
}

// Lets the user enter an address or choose a recent one. The module with this dialog is never unloaded.
int32_t HTMLFromFilter::GetRemoteFileName(std::string* name) const {
  void* windows = platform::LoadModule("TavFltUI4.dll");
  auto* run = reinterpret_cast<decltype(&TavFltUI_RunHistoryDialog)>(
      windows ? platform::FindModuleProcedure(windows, "TavFltUI_RunHistoryDialog") : nullptr);
  const int32_t result = run ? run(Tool(), Name().c_str(), name) : framework::kNoHistoryDialog;
  *name = platform::ToUtf8(*name);
  if (result == framework::kNoHistoryDialog) return FailWithReason(result, GetString(msg::kNoDisplay));
  return result ? FailWithReason(result, ResultText(result > 0 ? TFERR_CANCELLED : result)) : 0;
}

int32_t HTMLFromFilter::ImportSource(const std::string& name) {
  const std::optional<Url> start = ToAddress(name);
  if (!start) {
    const std::string shown = flt::WithoutPassword(name);
    FltLogMessage(msg::kInvalidUrl, {shown});
    return TFERR_GENERAL;
  }
  KnownDocuments* const documents = GetDocuments();
  const SourcePages& sources = GetSourcePages();
  Run run{*this,
          options_,
          status_,
          {*this, status_},
          CUrlManager(options_.limits, documents, GetIdFunction()),
          SavedPageLinkResolver(*this, *start, sources.folders),
          {*this, retrieval_},
          retrieval_};
  retrieval_.SetStartPage(*start);
  if (!run.urls.AddUrl(*start, 0)) return FailWithReason(TFERR_MEMORY, GetString(msg::kNoDocumentAllowed));
  if (!options_.binaryDir.empty()) flt::CreateDirRecursive(options_.binaryDir);
  try {
    ConvertAllDocuments(run);
  } catch (const flt::Failure& failure) {
    if (failure.result == TFERR_CANCELLED)
      flt::CatchExceptions(Tool(), [&] { return FinishStoppedRun(run), 0; });
    throw;
  }
  if (const size_t leftOut = run.urls.DocumentsLeftOut())
    FltLogMessage(msg::kPagesLeftOut, {leftOut, options_.limits.maxDocs});
  else if (run.startHasScripts && options_.followLinks && options_.limits.levelsDeep > 0 &&
           run.urls.DocumentsTotal() == 1 && sources.count <= 1)
    FltLogMessage(msg::kOnlyStart, {start->Text()});
  return 0;
}

// Retrieves and scans all documents before the first one is converted, because only then is the order of the
// pages known. If the user cancels, the documents that have already been scanned can still be converted.
void HTMLFromFilter::ScanAllDocuments(Run& run) {
  RetrieveAll(run);
  while (CUrl* document = status_.IsStopped() ? nullptr : run.urls.TakeNextToScan()) {
    const RetrievedItem& item = run.items.at(document);
    if (!IsTextType(GetType(item))) continue;
    Scan(run, *document, ReadPage(*document, item));
    try {
      status_.StatusUpdate();
    } catch (const flt::Failure& failure) {
      if (failure.result != TFERR_CANCELLED) throw;
      status_.ResumeAfterCancel();
    }
  }
  WarnAboutRedirectedPages(run);
  run.urls.SortScanned();
  LeaveOutPagesWithRejectedLevels(run);
}

// If a server requires a login, all its pages redirect to the same page. Only this page is then imported.
void HTMLFromFilter::WarnAboutRedirectedPages(const Run& run) const {
  constexpr size_t kMinAddresses = 5;
  for (const auto& [id, page] : run.duplicateAddresses) {
    const auto& [address, duplicates] = page;
    if (duplicates + 1 >= kMinAddresses && !address.IsFile())
      FltLogMessage(msg::kSamePage, {duplicates + 1, address.Text()});
  }
}

void HTMLFromFilter::Scan(Run& run, CUrl& document, std::string_view page) {
  const PagePrescan& scan = run.scans.emplace(&document, ScanPage(run, document, page)).first->second;
  if (run.urls.IsStartDocument(document)) {
    run.startHasScripts = scan.hasScripts;
    CheckLevels(FindLevels(options_, page, scan.survey));
  }
  RetrieveAll(run);
}

// Ends the import if the start page needs levels that the output can't create because of other users. The
// import would fail anyway, but only after all other pages have been downloaded, which can take hours.
void HTMLFromFilter::CheckLevels(const std::set<std::string_view>& levels) const {
  if (!Session()->checkLevel) return;
  for (const std::string_view level : levels) flt::Check(Session()->checkLevel(std::string(level).c_str()));
}

std::set<std::string_view> HTMLFromFilter::FindRejectedLevels() const {
  std::set<std::string_view> levels;
  if (!Session()->acceptsLevel) return levels;
  if (!Session()->acceptsLevel(kTitleLevel)) levels.insert(kTitleLevel);
  for (const char* level : kHeadingLevels)
    if (!Session()->acceptsLevel(level)) levels.insert(level);
  return levels;
}

// Leaves out all pages that contain a heading with a level that the output doesn't accept. Otherwise, the
// writer would end the import at this heading. Links to these pages will lead to the original pages. If the
// start page is one of them, nothing is left out, because the import fails anyway.
//
// Call this after all documents have been retrieved, but before any page is converted. The output creates the
// new levels, and from then on, no other user can edit the infobase until the import has been saved.
void HTMLFromFilter::LeaveOutPagesWithRejectedLevels(Run& run) {
  const std::set<std::string_view> rejected = FindRejectedLevels();
  if (rejected.empty()) return;
  std::vector<CUrl*> leftOut;
  for (CUrl* document : run.urls.GetPending()) {
    const auto item = run.items.find(document);
    if (item == run.items.end() || !IsTextType(GetType(item->second))) continue;
    const std::string page = ReadPage(*document, item->second);
    // After the user has canceled, some pages haven't been scanned yet.
    if (!run.scans.contains(document)) Scan(run, *document, page);
    const std::set<std::string_view> levels = FindLevels(options_, page, run.scans.at(document).survey);
    if (std::ranges::none_of(levels, [&](std::string_view level) { return rejected.contains(level); }))
      continue;
    if (run.urls.IsStartDocument(*document)) return;
    leftOut.push_back(document);
  }
  for (CUrl* document : leftOut) {
    FltLogMessage(msg::kPageNeedsNewLevel, {document->address.Text()});
    retrieval_.RemoveFile(run.items.extract(document).mapped());
    run.urls.DocumentSkip(*document);
  }
  if (!leftOut.empty()) FltLogMessage(msg::kNewLevelsNotAccepted);
}

void HTMLFromFilter::ConvertAllDocuments(Run& run) {
  ScanAllDocuments(run);
  while (CUrl* document = run.urls.NextDocument()) {
    ConvertDocument(run, *document);
    if (status_.IsStopped()) flt::Fail(TFERR_CANCELLED);
    if (const size_t remaining = run.urls.DocumentsRemaining())
      FltLogMessage(msg::kDocumentsRemaining, {remaining});
  }
}

// Called after the user has canceled. Pages that have already been downloaded are still imported. All other
// pages, including local files, are left out, and links to them lead to the original pages.
void HTMLFromFilter::FinishStoppedRun(Run& run) {
  const std::deque<CUrl*> pending = run.urls.GetPending();
  if (!pending.empty() && run.urls.IsStartDocument(*pending[0])) return;
  status_.ResumeAfterCancel();
  run.flow.EndDocument();
  for (CUrl* document : pending) {
    const auto item = run.items.find(document);
    if (item != run.items.end() && item->second.IsDownloaded()) {
      ConvertDocument(run, *document);
    } else {
      Skip(run, *document);
      run.flow.EndDocument();
    }
  }
}

// Returns what is known about the web pages among the sources of the session. Each source is read by a new
// filter, so the filters can't store this themselves.
HTMLFromFilter::SourcePages& HTMLFromFilter::GetSourcePages() const {
  return Tool()->GetOrCreate<SourcePages>("HTML source pages");
}

// Returns the documents that are imported into this session's output. All sources of the session share them.
// The first call assigns an ID to each source, so that the sources can contain links to each other, and fills
// in `GetSourcePages`.
KnownDocuments* HTMLFromFilter::GetDocuments() const {
  KnownDocuments& documents = Session()->documents;
  if (!documents.empty()) return &documents;
  EmbeddedFileImporter::GetMissingPictures(Tool()).clear();
  std::vector<Url> pages;
  for (const tagFLTSOURCE& source : Session()->sources)
    if (std::optional<Url> address =
            StartsWithIgnoringCase(source.tool, "HTML") ? ToAddress(source.file) : std::nullopt)
      pages.push_back(std::move(*address));
  GetSourcePages() = {pages.size(), SavedPageFolders(pages)};
  const CUrlManager::MakeIdFunction name = GetIdFunction();
  for (const Url& address : pages)
    if (!documents.contains(address.GetKey())) documents[address.GetKey()] = {name(address)};
  return &documents;
}

// Reports whether the user imports a document into an open infobase. A build creates a new infobase instead,
// and specifies the name of its output.
bool HTMLFromFilter::AddsToInfobase() const {
  return Session()->kind == FLTSESSION_IMPORT && Session()->outputName.empty();
}

// IDs depend on the address, so that links from other infobases remain valid in the next edition, and links
// from other pages remain valid if the user deletes a page and imports it again. If the infobase still
// contains the older copy, the new copy gets other IDs, so that its links don't lead to the old one.
//
// For files in the folder of the project or infobase, only the relative path counts. By default, a project is
// in the same folder as its infobase, so pages in this folder have the same IDs in builds and imports.
CUrlManager::MakeIdFunction HTMLFromFilter::GetIdFunction() const {
  if (!AddsToInfobase()) {
    std::error_code error;
    const Url projectFolder = Url::FromFilePath(fs::current_path(error).string());
    return [projectFolder](const Url& address) { return MakeDocumentId(address, projectFolder); };
  }
  tagTAV* infobase = nullptr;
  Send(TF_GET_BUILD_TO_TAV, &infobase);
  const auto existingPages = std::make_shared<ExistingPageFinder>(infobase);
  const Url folder = Url::FromFilePath(existingPages->GetFolder());
  return [existingPages, folder](const Url& address) {
    constexpr uint32_t kMaxCopies = 100;
    for (uint32_t copyNumber = 1; copyNumber <= kMaxCopies; ++copyNumber)
      if (std::string id = MakeDocumentId(address, folder, copyNumber); !existingPages->Contains(id))
        return id;
    return MakeId();
  };
}

// Defines the styles and levels. Call this only after the first document has been retrieved. Otherwise, even
// an import that fails because of a mistyped address would change the levels of the infobase.
void HTMLFromFilter::BeginOutput() const {
  Send(TF_RECORD_NEW);
  Send(TF_NONE);
  if (!options_.defFile.empty()) Send(TF_INCLUDE_DEF, options_.defFile.c_str());
  DefineStyles();
}

void HTMLFromFilter::DefineStyles() const {
  flt::CFltChar characters;
  flt::CFltPara paragraph;
  const auto define = [&](TFCODE code, const char* name) {
    const tagFLTCHARPARADEF definition{
        .mode = FLTDEF_KEEP, .charFormat = &characters, .paraFormat = &paragraph};
    Send(code, name, &definition);
  };
  characters.setDefault();
  paragraph.setDefault();
  if (!options_.propFont.empty()) characters.setFont(options_.propFont, 0, 0);
  define(TF_DEFINE_LEVEL_STYLE, "Normal Level");

  characters.setBold(1);
  characters.setPoints(options_.titleSize);
  if (options_.addTitle) define(TF_DEFINE_LEVEL_STYLE, kTitleLevel);
  for (size_t i = 0; i < kHeadingLevels.size(); ++i) {
    characters.setPoints(options_.headingSizes[i]);
    define(TF_DEFINE_LEVEL_STYLE, kHeadingLevels[i]);
  }

  characters.setDefault();
  paragraph.setLeftIndent(kListIndent);
  paragraph.setFirstIndent(-kListIndent);
  define(TF_DEFINE_PARA_STYLE, kDefinitionStyle);
}

// Retrieves all documents in the queue. If the user cancels, the remaining documents are left out, but those
// that have already been retrieved are still imported.
void HTMLFromFilter::RetrieveAll(Run& run) {
  while (CUrl* document = run.urls.TakeNextToRetrieve()) {
    try {
      if (status_.IsStopped())
        run.urls.DocumentSkip(*document);
      else
        Retrieve(run, *document);
    } catch (const flt::Failure& failure) {
      if (failure.result != TFERR_CANCELLED || run.urls.IsStartDocument(*document)) throw;
      status_.ResumeAfterCancel();
      run.urls.DocumentSkip(*document);
    }
  }
}

void HTMLFromFilter::Retrieve(Run& run, CUrl& document) {
  ReportDocument(run, document, run.urls.DocumentsToRetrieve());
  FltLogMessage(msg::kReceivingData, {document.address.Text()});
  if (!options_.binaryLinks && retrieval_.IsBinary(document.address))
    return LogAndSkipDocument(run, document);

  const bool isStart = run.urls.IsStartDocument(document);
  const std::optional<RetrievedItem> item =
      retrieval_.GetDocument(document.address, isStart ? msg::kStartNotRetrieved : msg::kNotRetrieved);
  if (!item && isStart) flt::Fail(TFERR_FILE);
  if (!item) return run.urls.DocumentSkip(document);
  if (!AcceptsItem(*item)) return retrieval_.RemoveFile(*item), LogAndSkipDocument(run, document);
  if (isStart) BeginOutput();

  const auto [arrived, known] = run.urls.MarkRetrieved(document, item->address, item->checksum);
  if (const std::string& id = arrived ? arrived->id : known; arrived != &document && !id.empty())
    ++run.duplicateAddresses.try_emplace(id, item->address, 0).first->second.second;
  if (arrived) return retrieval_.AddIncludedItem(*item), void(run.items.emplace(arrived, *item));
  retrieval_.RemoveFile(*item);
  if (isStart) {
    WriteLink(run, document, Anchors::MakeJump(known), document.address.Text());
    run.flow.EndDocument();
  }
  if (known.empty()) run.urls.DocumentSkip(document);
}

bool HTMLFromFilter::AcceptsItem(const RetrievedItem& item) const {
  const std::string type = GetType(item);
  return IsTextType(type)    ? !IsFeed(item.head)
         : IsImageType(type) ? options_.imageLinks && !GetPictureExtension(item.head).empty()
                             : options_.binaryLinks;
}

void HTMLFromFilter::ReportDocument(const Run& run, const CUrl& document, size_t remainingCount) {
  const size_t total = run.urls.DocumentsTotal();
  const std::string address = document.address.Text();
  status_.BeginDocument(
      total == 1 ? address
                 : common::FormatPrintf(GetString(msg::kPageOf), {address, total - remainingCount, total}));
}

void HTMLFromFilter::ConvertDocument(Run& run, CUrl& document) {
  ReportDocument(run, document, run.urls.DocumentsRemaining());
  const RetrievedItem item = run.items.extract(&document).mapped();
  if (ConvertItem(run, document, item))
    run.urls.DocumentDone(document);
  else
    LogAndSkipDocument(run, document);
  retrieval_.RemoveFile(item);
  run.flow.EndDocument();
  FltLogMessage(msg::kDocumentDone, {document.address.Text()});
}

void HTMLFromFilter::LogAndSkipDocument(Run& run, CUrl& document) {
  const bool isStart = run.urls.IsStartDocument(document);
  const bool isArchive = IsArchiveType(SwagContentTypeFromUrl(document.address));
  const bool isFtp = document.address.scheme == "ftp" && !options_.binaryLinks;
  FltLogMessage(!isStart    ? msg::kPassedOver
                : isFtp     ? msg::kStartHasWrongScheme
                : isArchive ? msg::kStartIsArchive
                            : msg::kStartIsNoPage,
                {document.address.Text()});
  if (isStart) flt::Fail(TFERR_FILE);
  Skip(run, document);
}

// Leaves a document out. If links to it have already been written, they lead to a paragraph with a link to
// the original document.
void HTMLFromFilter::Skip(Run& run, CUrl& document) {
  document.anchorChecksums.clear();  // The anchors that were found in the page won't be imported.
  if (!document.requestedAnchors.empty())
    WriteLink(run, document, Anchors::MakeWebLink(document.address), document.address.Text());
  run.urls.DocumentSkip(document);
}

// Converts a document according to its type. Returns false if it can't be imported, for example because the
// format of a picture isn't supported.
bool HTMLFromFilter::ConvertItem(Run& run, CUrl& document, const RetrievedItem& item) {
  status_.StatusUpdate(common::FormatPrintf(GetString(msg::kConverting), {document.address.Text()}));
  const std::string type = GetType(item);
  if (IsTextType(type)) return ConvertPage(run, document, item), true;
  if (IsImageType(type)) return InsertImageItem(run, document, item);
  return (StartsWithIgnoringCase(type, "application/") && InsertProgramLink(run, document, item)) ||
         InsertDataItem(run, document, item, type);
}

// Returns the page as HTML in UTF-8.
std::string HTMLFromFilter::ReadPage(const CUrl& document, const RetrievedItem& item) const {
  std::optional<std::string> bytes = flt::ReadFileStart(item.file);
  if (!bytes)
    flt::Fail(FailWithReason(TFERR_FILE, document.address.Text() + ": " + GetString(msg::kFileNotReadable)));
  std::string text = ConvertPageToUtf8(std::move(*bytes), item.contentType);
  return IsPlainText(GetType(item), item.address, item.head) ? TextAsPage(std::move(text))
                                                             : ShortenLinksWithinSavedPage(std::move(text));
}

void HTMLFromFilter::ConvertPage(Run& run, CUrl& document, const RetrievedItem& item) {
  const std::string text = ReadPage(document, item);
  // If the user has canceled the import, this page may not have been scanned yet.
  if (!run.scans.contains(&document)) Scan(run, document, text);
  PagePrescan scan = std::move(run.scans.extract(&document).mapped());
  Anchors& anchors = scan.anchors;
  PageConverter page(run, document, scan, text);
  anchors.AddStartDestination();
  try {
    page.Read();
  } catch (const flt::Failure& failure) {
    if (failure.result == TFERR_CANCELLED)
      flt::CatchExceptions(
          Tool(), [&] { return status_.ResumeAfterCancel(), page.AddRemainingAnchors(), page.Close(), 0; });
    throw;
  }
  page.Close();
  if (page.IsEmpty()) FltLogMessage(msg::kPageWithoutText, {document.address.Text()});
  if (anchors.HasSkippedPictures()) FltLogMessage(msg::kWebPicturesLeftOut, {document.address.Text()});
  if (page.HasDrawnText()) FltLogMessage(msg::kDrawingsLeftOut, {document.address.Text()});
  if (const size_t count = page.GetReplacedCount())
    FltLogMessage(msg::kCharactersOfPageLost, {count, document.address.Text()});
}

bool HTMLFromFilter::InsertImageItem(Run& run, CUrl& document, const RetrievedItem& item) {
  const std::optional<std::string> object = run.objects.DefinePicture(item);
  if (!object) return false;
  Anchors(run.flow, run.urls, run.site, document).AddStartDestination();
  run.flow.Picture(*object);
  return true;
}

bool HTMLFromFilter::InsertProgramLink(Run& run, CUrl& document, const RetrievedItem& item) {
  const std::string name = NameOfCopy(item.address);
  std::string folder;
  if (name.empty() || options_.binaryDir.empty() || !platform::GetFullPath(options_.binaryDir, &folder))
    return false;
  const std::string copy = folder + '/' + name;
  if (!CopyAsNewFile(item.file, copy)) return false;
  WriteLink(run, document, {TF_PROGRAM_LINK, '"' + copy + '"'}, name);
  return true;
}

bool HTMLFromFilter::InsertDataItem(Run& run, CUrl& document, const RetrievedItem& item,
                                    const std::string& contentType) {
  // An object with the document's ID may remain from an older version that the user has deleted.
  const std::string id = AddsToInfobase() ? MakeId() : document.id;
  const std::optional<std::string> object = run.objects.DefineDataObject(item, id, contentType);
  if (!object) return false;
  if (options_.urlNote) AddUrlNote(*this, run.flow, document);
  WriteLink(run, document, {TF_DATA_LINK, *object}, document.address.Text());
  return true;
}

}  // namespace html
