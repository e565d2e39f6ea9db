// Gets documents and pictures as files: with the pause between requests, the limits of size, the status texts
// and the messages of what can't be had. A cancel and a full disk are thrown.
#pragma once

#include <optional>
#include <string>

#include "filters/html/reading/options.h"
#include "filters/html/text/status.h"
#include "platform/temp_folder.h"

namespace html {

struct RetrievedItem {
  Url address;  // after redirects; of what stood in the page itself only the type
  std::string file;
  std::string head;                                 // its first bytes
  std::string contentType;                          // the server's word, if any
  std::optional<uint64_t> checksum = std::nullopt;  // of what a server has sent

  // Its file goes at the end of the run.
  bool IsDownloaded() const { return !address.IsFile(); }
};

class Retrieval {
 public:
  Retrieval(const flt::Messages& messages, const ReaderOptions& options, ImportStatus& status)
      : messages_(messages), options_(options), status_(status), grabber_(options.web) {}

  // `start` is the page with which the run begins. Its place decides which files may come along.
  void SetStartPage(const Url& startPage);
  // Whether an address on the web is known to hold neither text nor picture.
  bool IsBinary(const Url& address);
  // None when it can't be had; `failure` is the number of the message that says so.
  std::optional<RetrievedItem> GetDocument(const Url& address, uint32_t failureMessageId);
  std::optional<RetrievedItem> GetPicture(const Url& address);
  // To be called when the item comes into the infobase.
  void AddIncluded(const RetrievedItem& item) const;

  // A free name in the private folder, which goes with `RemoveFiles`.
  std::string MakeFileName();
  void RemoveFile(const RetrievedItem& item) const;
  void RemoveFiles() { folder_.Remove(); }

 private:
  std::optional<RetrievedItem> Get(const Url& address, uint32_t failureMessageId);
  std::optional<RetrievedItem> Unpack(const Url& address);
  Response GrabRemoteFile(RetrievedItem* item);
  Response GetUrlInfo(const Url& address);
  void Pause(const std::string& host);
  void ReportProgress(Grabber::Stage stage, const Url& address, uint64_t received);
  void LogInternetStatusMessage(int32_t status) const;
  std::string GetFailureText(const Response& answer) const;
  std::string GetStatusText(int32_t status) const;

  const flt::Messages& messages_;
  const ReaderOptions& options_;
  ImportStatus& status_;
  Grabber grabber_;
  std::string startFile_;  // the file that the run has begun with, if any
  platform::TempFolder folder_;
  uint64_t fileCount_ = 0;
  uint64_t totalBytes_ = 0;  // bytes announced and bytes received
  bool isFull_ = false;      // nothing more is retrieved, but what is here comes in
  std::string previousHost_;
};

}  // namespace html
