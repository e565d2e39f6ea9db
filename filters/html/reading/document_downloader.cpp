/*
 * Gets items from the web, from disk or out of data addresses, and describes each by its address,
 * its file and the first bytes. `GetDocument` and `GetPicture` share `Get`, which uses local files
 * where they are and lets `GrabRemoteFile` write web items to numbered temporary files.
 * `SetStartPage` has to be called before local files are requested, because they are checked
 * against the start file. The byte total, the full flag and the previous host carry over from one
 * request to the next.
 */
#include "filters/html/reading/document_downloader.h"

#include <algorithm>
#include <filesystem>
#include <thread>

#include "filters/html/html.enu.h"
#include "filters/html/web/content_types.h"
#include "filters/html/web/url_manager.h"
#include "filters/kit/file_overwrite_protection.h"
#include "platform/clock.h"

namespace html {
namespace {

using common::FormatPrintf;

// Limits in bytes. They are necessary because a server could send data endlessly.
constexpr uint64_t kMaxItemSize = 1 << 30, kMaxPageSize = 100 << 20;

// The HTTP statuses that have a name, in the same order as the messages with these names.
constexpr int32_t kNamedStatuses[] = {100, 101, 200, 201, 202, 203, 204, 205, 206, 300, 301,
                                      302, 303, 304, 305, 400, 401, 402, 403, 404, 405, 406,
                                      407, 408, 409, 410, 411, 412, 500, 501, 502, 503, 504};

}  // namespace

void DocumentDownloader::SetStartPage(const Url& startPage) {
  std::error_code unknown;
  startFile_ = startPage.GetLocalPath();
  // `Get` replaces a folder in the same way, so both refer to the same file.
  if (std::filesystem::is_directory(startFile_, unknown)) startFile_ += "/index.html";
}

// Only web addresses cost a request here. If it fails or the server sends no type, the result is
// false, so an item is ruled out only when its type is known.
bool DocumentDownloader::IsBinary(const Url& address) {
  if (address.IsFile()) return false;
  if (address.scheme == "ftp") return true;
  const Response info = GetUrlInfo(address);
  return !info.failure && !info.contentType.empty() && !IsTextType(info.contentType) &&
         !IsImageType(info.contentType);
}

std::optional<RetrievedItem> DocumentDownloader::GetDocument(const Url& address, uint32_t failureMessageId) {
  if (!address.IsFile()) {
    WaitBeforeRequest(address.host);
    status_.ReportWaiting(std::string(messages_.GetString(msg::kRetrievingDocument)) + ' ' +
                          status_.GetDocument());
  }
  return Get(address, failureMessageId);
}

std::optional<RetrievedItem> DocumentDownloader::GetPicture(const Url& address) {
  if (!address.IsData())
    status_.StatusUpdate(FormatPrintf(messages_.GetString(msg::kGettingImage), {address.Text()}));
  std::optional<RetrievedItem> item =
      address.IsData() ? UnpackDataAddress(address) : Get(address, msg::kPictureLeftOut);
  if (!item) return item;
  // The bytes decide whether this is a picture, not the type that the server sent. The file is
  // registered only after this test, so a rejected file doesn't appear in the list of included
  // files.
  if (!GetPictureExtension(item->head).empty()) return AddIncludedItem(*item), item;
  RemoveFile(*item);
  messages_.FltLogMessage(msg::kPictureLeftOut, {item->address.Text() + " (" +
                                                 messages_.GetString(msg::kUnreadablePictureFormat) + ')'});
  return std::nullopt;
}

void DocumentDownloader::AddIncludedItem(const RetrievedItem& item) const {
  if (!item.IsDownloaded())
    flt::GetInputAndOutputFiles(messages_.Tool()).referencedFiles.AddIncludedFile(startFile_, item.file);
}

std::optional<RetrievedItem> DocumentDownloader::UnpackDataAddress(const Url& address) {
  // The type ends at the first ";" or ",": "image/png;base64,AAAA" becomes "image/png". This keeps
  // the data out of log messages that show the address.
  RetrievedItem item{
      {.scheme = address.scheme, .path = address.path.substr(0, address.path.find_first_of(";,"))},
      MakeFileName()};
  // Damaged data results in an empty file, which is then rejected because it isn't a picture.
  const std::string content = ReadDataUrl(address).value_or("");
  item.head = content.substr(0, kTypeDetectionSize);
  flt::OutputFile out(messages_);
  flt::Check(out.Open(item.file));
  out << content;
  flt::Check(out.Close());
  return item;
}

std::optional<RetrievedItem> DocumentDownloader::Get(const Url& address, uint32_t failureMessageId) {
  // Once the run is stopped or full, web items are skipped without a message. Local files are
  // still read.
  if (!address.IsFile() && (status_.IsStopped() || isFull_)) return std::nullopt;
  RetrievedItem item{address, address.IsFile() ? address.GetLocalPath() : MakeFileName()};
  const auto fail = [&](const std::string& reason) {
    RemoveFile(item);
    messages_.FltLogMessage(failureMessageId, {address.Text() + " (" + reason + ')'});
    return std::nullopt;
  };
  if (item.IsDownloaded()) {
    const Response answer = GrabRemoteFile(&item);
    // This isn't a failure of a single address, so the import ends here instead of going on to the
    // next item.
    if (answer.failure == Response::kNotStarted) {
      messages_.FltLogMessage(msg::kNoGrabber);
      flt::Fail(TFERR_GENERAL);
    }
    if (answer.failure) {
      if (failureMessageId != msg::kPictureLeftOut) LogInternetStatusMessage(answer.status);
      return fail(GetFailureText(answer));
    }
    // After a redirect, this is the address that relative links in the document must be resolved
    // against.
    item.address = answer.address;
    item.contentType = answer.contentType;
  }
  // In a manual that was made for a web server, the address of a folder means the "index.html" in this
  // folder.
  std::error_code error;
  const bool isFolder = std::filesystem::is_directory(item.file, error);
  if (isFolder) {
    // The address has to change together with the file. Relative to "/docs/manual", the link
    // "a.html" would mean "/docs/a.html", but relative to "/docs/manual/index.html" it means
    // "/docs/manual/a.html".
    item.address = Url::FromFilePath(item.file + "/index.html");
    item.file = item.address.GetLocalPath();
  }
  // This comes after the folder was replaced, so that the file that is really read is checked, and
  // before it is opened.
  if (!item.IsDownloaded() &&
      !flt::GetInputAndOutputFiles(messages_.Tool()).referencedFiles.MayIncludeFile(startFile_, item.file))
    return std::nullopt;
  // Reading a pipe or a device might never end.
  if (!std::filesystem::is_regular_file(item.file, error))
    return fail(messages_.GetString(isFolder ? msg::kFolderWithoutPage : msg::kNoSuchFile));
  std::optional<std::string> head = flt::ReadFileStart(item.file, kTypeDetectionSize);
  if (!head) return fail(messages_.GetString(msg::kFileNotReadable));
  item.head = std::move(*head);
  return item;
}

Response DocumentDownloader::GrabRemoteFile(RetrievedItem* item) {
  const Url address = item->address;
  const bool checks = options_.checksFileSize;
  // If the request fails or the size is unknown, the download starts anyway, and the limits are
  // applied to the bytes as they arrive.
  if (const Response info = checks ? GetUrlInfo(address) : Response(); !info.failure && info.size) {
    if (*info.size > options_.maxObject) return {.failure = Response::kCanceled};
    // With a limit of 1000 and 900 bytes received, an item of 100 bytes is still accepted, but one
    // of 101 sets `isFull_`. An item that only exceeds `maxObject` doesn't affect later ones.
    if (totalBytes_ + *info.size > options_.maxOutput) {
      messages_.FltLogMessage(msg::kLimitReached, {address.Text()});
      isFull_ = true;
      return {.failure = Response::kCanceled};
    }
  }
  flt::OutputFile out(messages_);
  flt::Check(out.Open(item->file));
  item->checksum = kEmptyChecksum;
  std::optional<uint64_t> most;
  const Response answer = grabber_.GetUrl(
      address,
      [&](WebClient::Stage stage, const Url& asked) { ReportProgress(stage, asked, out.GetPosition()); },
      [&](std::string_view bytes, std::string_view type) {
        // The first block decides which limit applies, because the type may have to be guessed
        // from its bytes.
        if (!most) {
          const bool isPage = IsTextType(
              type.empty() ? GuessContentType(address, bytes.substr(0, kTypeDetectionSize)) : type);
          most = isPage ? kMaxPageSize : kMaxItemSize;
        }
        out << bytes;
        // Continues the checksum of the earlier blocks, so the item never has to be in memory as a
        // whole.
        item->checksum = ComputeTextChecksum(bytes, *item->checksum);
        flt::Check(out.GetResult());
        if (out.GetPosition() > *most) return false;
        // Bytes are added to the total as they arrive, so those of a canceled download count too.
        // A block that exceeds `maxObject` isn't added.
        return !checks || (out.GetPosition() <= options_.maxObject &&
                           (totalBytes_ += bytes.size()) <= options_.maxOutput);
      });
  // The file must be closed before `Get` reads its beginning or removes it.
  flt::Check(out.Close());
  return answer;
}

Response DocumentDownloader::GetUrlInfo(const Url& address) {
  return grabber_.GetUrlInfo(
      address, [&](WebClient::Stage stage, const Url& asked) { ReportProgress(stage, asked, 0); });
}

void DocumentDownloader::WaitBeforeRequest(const std::string& host) {
  constexpr uint64_t kSecond = 1000;
  // The host is stored only if an interval is set. The first request to a host, or one after a
  // different host, doesn't wait.
  if (options_.requestInterval <= 0 || std::exchange(previousHost_, host) != host) return;
  const uint64_t end = platform::GetMonotonicMilliseconds() + options_.requestInterval * kSecond;
  for (uint64_t now; (now = platform::GetMonotonicMilliseconds()) < end;) {
    // Rounds up to whole seconds: 2000 ms are shown as 2, 1001 ms also as 2, and 1 ms as 1, so 0
    // never appears.
    status_.ReportWaiting(
        FormatPrintf(messages_.GetString(msg::kWaitingSeconds), {(end - now + kSecond - 1) / kSecond}));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
}

void DocumentDownloader::ReportProgress(WebClient::Stage stage, const Url& address, uint64_t receivedBytes) {
  using enum WebClient::Stage;
  const auto text = [&](uint32_t number) { return std::string(messages_.GetString(number)); };
  switch (stage) {
    case kResolving:
      return status_.ReportWaiting(text(msg::kResolvingName) + ' ' + address.host);
    case kConnecting:
      return status_.ReportWaiting(text(msg::kConnecting) + ' ' + address.host);
    case kRequestSent:
      return status_.ReportWaiting(text(msg::kWaitingForResponse));
    case kReceiving:
      return status_.ReportWaiting(FormatPrintf(text(msg::kReceivedBytes), {receivedBytes}));
    case kClosed:
      return status_.ReportWaiting(text(msg::kConnectionClosed));
    case kRedirected:
      return status_.ReportWaiting(text(msg::kRedirected));
  }
}

// Returns an empty string if the status has no name.
std::string DocumentDownloader::GetStatusText(int32_t status) const {
  const auto found = std::ranges::find(kNamedStatuses, status);
  // The position in the table is also the distance from the first message: 404 is at index 19, so
  // its text is `kContinue` + 19. A status added to the table needs a message at the same place.
  return found == std::end(kNamedStatuses) ? ""
                                           : messages_.GetString(msg::kContinue + (found - kNamedStatuses));
}

void DocumentDownloader::LogInternetStatusMessage(int32_t status) const {
  if (status == 0)
    return messages_.FltLogMessage(msg::kNamedRequestStatus, {1, messages_.GetString(msg::kNoRequestStatus)});
  const std::string name = GetStatusText(status);
  messages_.FltLogMessage(name.empty() ? msg::kRequestStatus : msg::kNamedRequestStatus, {status, name});
}

std::string DocumentDownloader::GetFailureText(const Response& response) const {
  if (response.failure == Response::kOther) return response.detail;
  // The failure values from `kNoSuchHost` on and the messages from `kServerNotKnown` on must have
  // the same order.
  if (response.failure != Response::kStatus)
    return messages_.GetString(msg::kServerNotKnown + response.failure - Response::kNoSuchHost);
  const std::string name = GetStatusText(response.status);
  return std::to_string(response.status) + (name.empty() ? "" : ' ' + name);
}

std::string DocumentDownloader::MakeFileName() {
  if (const int error = folder_.Create())
    flt::Fail(messages_.FailWithReason(TFERR_FILE, messages_.FileErrorText(error)));
  // The number only increases, so a name isn't used again after its file has been removed.
  return folder_.GetPath() + '/' + std::to_string(++fileCount_);
}

void DocumentDownloader::RemoveFile(const RetrievedItem& item) const {
  // If the file can't be deleted here, it is deleted together with its folder.
  std::error_code stays;
  // This condition protects the user's own files: for a local item, `file` is the original and not
  // a copy.
  if (item.IsDownloaded()) std::filesystem::remove(item.file, stays);
}

}  // namespace html
