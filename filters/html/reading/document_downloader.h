// Retrieves documents and pictures, and saves them as files. Pauses between requests, enforces the size
// limits, reports the status, and logs which documents can't be retrieved. If the user cancels or the disk is
// full, an exception is thrown.
#pragma once

#include <optional>
#include <string>

#include "filters/html/reading/reader_options.h"
#include "filters/html/text/import_progress_reporter.h"
#include "platform/temp_folder.h"

namespace html {

struct RetrievedItem {
  Url address;  // after redirects; for data that was embedded in the page, an address without the data, such
                // as "data:image/png"
  std::string file;
  std::string head;                                 // first bytes of the file
  std::string contentType;                          // as sent by the server; empty if unknown
  std::optional<uint64_t> checksum = std::nullopt;  // nullopt if the item doesn't come from a server

  // Reports whether `file` is a temporary file, which is deleted at the end of the run.
  bool IsDownloaded() const { return !address.IsFile(); }
};

class DocumentDownloader {
 public:
  DocumentDownloader(const flt::Messages& messages, const ReaderOptions& options,
                     ImportProgressReporter& status)
      : messages_(messages), options_(options), status_(status), grabber_(options.web) {}

  // Sets the page with which the run begins. The folder of this page determines which other local files may
  // be included.
  void SetStartPage(const Url& startPage);
  // Reports whether an address on the web is known to contain neither text nor a picture. For FTP addresses,
  // this is always assumed.
  bool IsBinary(const Url& address);
  // Returns nullopt if the document can't be retrieved, and logs the message with the ID `failureMessageId`.
  std::optional<RetrievedItem> GetDocument(const Url& address, uint32_t failureMessageId);
  std::optional<RetrievedItem> GetPicture(const Url& address);
  // Call this after the item has been added to the infobase. At the end of the run, the log lists all local
  // files that were included from outside the start page's folder.
  void AddIncludedItem(const RetrievedItem& item) const;

  // Returns an unused file name in the temporary folder, which `RemoveFiles` deletes.
  std::string MakeFileName();
  void RemoveFile(const RetrievedItem& item) const;
  void RemoveFiles() { folder_.Remove(); }

 private:
  std::optional<RetrievedItem> Get(const Url& address, uint32_t failureMessageId);
  std::optional<RetrievedItem> UnpackDataAddress(const Url& address);
  Response GrabRemoteFile(RetrievedItem* item);
  Response GetUrlInfo(const Url& address);
  void WaitBeforeRequest(const std::string& host);
  void ReportProgress(WebClient::Stage stage, const Url& address, uint64_t receivedBytes);
  void LogInternetStatusMessage(int32_t status) const;
  std::string GetFailureText(const Response& response) const;
  std::string GetStatusText(int32_t status) const;

  const flt::Messages& messages_;
  const ReaderOptions& options_;
  ImportProgressReporter& status_;
  WebClient grabber_;
  std::string startFile_;  // the file with which the run began; empty if there is none
  platform::TempFolder folder_;
  uint64_t fileCount_ = 0;
  uint64_t totalBytes_ = 0;  // bytes received so far; counted only if the option CheckFileSize is set
  // Whether the maximum total size has been reached. In this case, nothing more is downloaded, but documents
  // that have already been retrieved are still imported.
  bool isFull_ = false;
  std::string previousHost_;
};

}  // namespace html
