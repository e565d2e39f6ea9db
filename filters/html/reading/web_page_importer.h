// Imports a document from a file or from the web, and the documents that its links and frames lead to.
#pragma once

#include "filters/html/reading/page_converter.h"

namespace html {

// Reports whether the name of a source is a URL, not a file name.
bool IsAddress(std::string_view name);
// Converts a file name or the text of a URL to an address. Returns nullopt if it is malformed.
std::optional<Url> ToAddress(const std::string& name);

class HTMLFromFilter final : public flt::CFromFilter {
 public:
  explicit HTMLFromFilter(const flt::FilterStartInfo& start)
      : CFromFilter(start), options_(start.options), status_(*this), retrieval_(*this, options_, status_) {}

  int32_t Parse(const std::string& name) override;
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override;

 private:
  struct SourcePages {
    size_t count = 0;
    SavedPageFolders folders;
  };

  int32_t GetRemoteFileName(std::string* name) const;
  int32_t ImportSource(const std::string& name);
  SourcePages& GetSourcePages() const;
  KnownDocuments* GetDocuments() const;
  bool AddsToInfobase() const;
  CUrlManager::MakeIdFunction GetIdFunction() const;
  void BeginOutput() const;
  void DefineStyles() const;

  void ScanAllDocuments(Run& run);
  void WarnAboutRedirectedPages(const Run& run) const;
  void Scan(Run& run, CUrl& document, std::string_view page);
  void CheckLevels(const std::set<std::string_view>& levels) const;
  std::set<std::string_view> FindRejectedLevels() const;
  void LeaveOutPagesWithRejectedLevels(Run& run);
  void RetrieveAll(Run& run);
  void Retrieve(Run& run, CUrl& document);
  bool AcceptsItem(const RetrievedItem& item) const;
  void ConvertAllDocuments(Run& run);
  void FinishStoppedRun(Run& run);
  void ConvertDocument(Run& run, CUrl& document);
  void ReportDocument(const Run& run, const CUrl& document, size_t remainingCount);
  bool ConvertItem(Run& run, CUrl& document, const RetrievedItem& item);
  std::string ReadPage(const CUrl& document, const RetrievedItem& item) const;
  void ConvertPage(Run& run, CUrl& document, const RetrievedItem& item);
  bool InsertImageItem(Run& run, CUrl& document, const RetrievedItem& item);
  bool InsertProgramLink(Run& run, CUrl& document, const RetrievedItem& item);
  bool InsertDataItem(Run& run, CUrl& document, const RetrievedItem& item, const std::string& contentType);
  void LogAndSkipDocument(Run& run, CUrl& document);
  void Skip(Run& run, CUrl& document);

  const ReaderOptions options_;
  ImportProgressReporter status_;
  DocumentDownloader retrieval_;
};

}  // namespace html
