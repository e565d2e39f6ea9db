/*
 * Every address that is retrieved ends up as a local file with its first bytes. GetDocument and
 * GetPicture share Get, which uses local files where they are and lets GrabRemoteFile download
 * others into numbered files of a private folder. Pictures embedded in a page go through Unpack
 * instead. `total_` and `isFull_` carry the size limit from one download to the next. BeginAt must
 * come before local files are requested, because `start_` takes part in the decision whether they
 * may be used.
 */
#include "filters/html/reading/retrieval.h"

#include <algorithm>
#include <filesystem>
#include <thread>

#include "filters/html/html.enu.h"
#include "filters/html/web/content_types.h"
#include "filters/html/web/url_manager.h"
#include "filters/kit/run_files.h"
#include "platform/clock.h"

namespace html {
namespace {

using common::FormatPrintf;

constexpr uint64_t kLargestItem = 1 << 30, kLargestPage = 100 << 20;  // a server may send for ever

// In the order of their texts.
constexpr int32_t kNamedStatuses[] = {100, 101, 200, 201, 202, 203, 204, 205, 206, 300, 301,
                                      302, 303, 304, 305, 400, 401, 402, 403, 404, 405, 406,
                                      407, 408, 409, 410, 411, 412, 500, 501, 502, 503, 504};

}  // namespace

void Retrieval::BeginAt(const Url& start) {
  std::error_code unknown;
  start_ = start.LocalPath();
  // Get replaces a folder in the same way, so both arrive at the same file name.
  if (std::filesystem::is_directory(start_, unknown)) start_ += "/index.html";
}

bool Retrieval::IsBinary(const Url& address) {
  if (address.IsFile()) return false;
  if (address.scheme == "ftp") return true;
  const Answer info = GetUrlInfo(address);
  // A failed request or a missing type counts as not binary, so only a type that the server has
  // stated can exclude an address.
  return !info.failure && !info.contentType.empty() && !IsTextType(info.contentType) &&
         !IsImageType(info.contentType);
}

std::optional<Item> Retrieval::GetDocument(const Url& address, uint32_t failure) {
  if (!address.IsFile()) {
    // Only documents from a server wait here. Pictures are retrieved without a pause.
    Pause(address.host);
    status_.Wait(std::string(messages_.String(msg::kRetrievingDocument)) + ' ' + status_.GetDocument());
  }
  return Get(address, failure);
}

std::optional<Item> Retrieval::GetPicture(const Url& address) {
  // The text of a data address is the picture itself, so it isn't shown as a status.
  if (!address.IsData())
    status_.StatusUpdate(FormatPrintf(messages_.String(msg::kGettingImage), {address.Text()}));
  std::optional<Item> item = address.IsData() ? Unpack(address) : Get(address, msg::kPictureLeftOut);
  if (!item) return item;
  // The first bytes decide whether this is a picture, not the type that the server has stated.
  if (!GetPictureExtension(item->head).empty()) return NoteTaken(*item), item;
  RemoveFile(*item);
  messages_.FltLogMessage(msg::kPictureLeftOut, {item->address.Text() + " (" +
                                                 messages_.String(msg::kUnreadablePictureFormat) + ')'});
  return std::nullopt;
}

void Retrieval::NoteTaken(const Item& item) const {
  if (!item.IsDownloaded()) flt::FilesOfRun(messages_.Tool()).named.NoteTaken(start_, item.file);
}

std::optional<Item> Retrieval::Unpack(const Url& address) {
  // Only the type is kept of the address: "image/png;base64,..." is cut to "image/png".
  Item item{{.scheme = address.scheme, .path = address.path.substr(0, address.path.find_first_of(";,"))},
            MakeFileName()};
  // What is damaged has no picture's mark.
  const std::string content = ReadDataUrl(address).value_or("");
  item.head = content.substr(0, kTypedHeadSize);
  flt::OutputFile out(messages_);
  flt::Check(out.Open(item.file));
  out << content;
  flt::Check(out.Close());
  return item;
}

std::optional<Item> Retrieval::Get(const Url& address, uint32_t failure) {
  // Local files are still read after a stop or when the size limit is reached.
  if (!address.IsFile() && (status_.IsStopped() || isFull_)) return std::nullopt;
  Item item{address, address.IsFile() ? address.LocalPath() : MakeFileName()};
  // RemoveFile leaves local files alone, so this can be used for both kinds of items.
  const auto fail = [&](const std::string& reason) {
    RemoveFile(item);
    messages_.FltLogMessage(failure, {address.Text() + " (" + reason + ')'});
    return std::nullopt;
  };
  if (item.IsDownloaded()) {
    const Answer answer = GrabRemoteFile(&item);
    // Without a grabber no download can succeed, so the whole import ends instead of leaving out
    // one item.
    if (answer.failure == Answer::kNotStarted) {
      messages_.FltLogMessage(msg::kNoGrabber);
      flt::Fail(TFERR_GENERAL);
    }
    if (answer.failure) {
      if (failure != msg::kPictureLeftOut) LogInternetStatusMessage(answer.status);
      return fail(Explain(answer));
    }
    // Relative links in a page count from the address to which the request was redirected.
    item.address = answer.address;
    item.contentType = answer.contentType;
  }
  // In a manual that was made for a server, a folder stands for the page in it.
  std::error_code error;
  if (std::filesystem::is_directory(item.file, error)) {
    item.address = Url::OfFile(item.file + "/index.html");
    item.file = item.address.LocalPath();
  }
  if (!item.IsDownloaded() && !flt::FilesOfRun(messages_.Tool()).named.MayTake(start_, item.file))
    return std::nullopt;
  // A pipe or a device would be read for ever.
  if (!std::filesystem::is_regular_file(item.file, error)) return fail(messages_.String(msg::kNoSuchFile));
  std::optional<std::string> head = flt::ReadFileStart(item.file, kTypedHeadSize);
  if (!head) return fail(messages_.String(msg::kFileNotReadable));
  item.head = std::move(*head);
  return item;
}

Answer Retrieval::GrabRemoteFile(Item* item) {
  const Url address = item->address;
  const bool checks = options_.checksFileSize;
  // The size that the server announces is checked before the download. An object that is too large
  // is only left out itself, while exceeding the total sets `isFull_`, which makes Get refuse all
  // later downloads.
  if (const Answer info = checks ? GetUrlInfo(address) : Answer(); !info.failure && info.size) {
    if (*info.size > options_.maxObject) return {.failure = Answer::kStopped};
    if ((total_ += *info.size) > options_.maxOutput) {
      messages_.FltLogMessage(msg::kLimitReached, {address.Text()});
      isFull_ = true;
      return {.failure = Answer::kStopped};
    }
  }
  flt::OutputFile out(messages_);
  flt::Check(out.Open(item->file));
  // The start value must be set before the first bytes arrive, because each block continues the
  // checksum of the previous ones.
  item->checksum = kNoText;
  std::optional<uint64_t> most;
  const Answer answer = grabber_.GetUrl(
      address, [&](Grabber::Stage stage, const Url& asked) { Tell(stage, asked, out.GetPosition()); },
      [&](std::string_view bytes, std::string_view type) {
        // The limit is chosen when the first block arrives, because its bytes may be needed to
        // guess a type that the server hasn't stated. It applies even if file sizes aren't
        // checked.
        if (!most) {
          const bool isPage =
              IsTextType(type.empty() ? GuessContentType(address, bytes.substr(0, kTypedHeadSize)) : type);
          most = isPage ? kLargestPage : kLargestItem;
        }
        out << bytes;
        item->checksum = ChecksumOf(bytes, *item->checksum);
        // Checked after each block, so that a full disk ends the download at once.
        flt::Check(out.GetResult());
        if (out.GetPosition() > *most) return false;
        return !checks ||
               (out.GetPosition() <= options_.maxObject && (total_ += bytes.size()) <= options_.maxOutput);
      });
  flt::Check(out.Close());
  return answer;
}

Answer Retrieval::GetUrlInfo(const Url& address) {
  return grabber_.GetUrlInfo(address, [&](Grabber::Stage stage, const Url& asked) { Tell(stage, asked, 0); });
}

void Retrieval::Pause(const std::string& host) {
  constexpr uint64_t kSecond = 1000;
  // The host is remembered even if there is no pause. For requests to hosts a, a, b and a, only
  // the second one waits. The test for zero or less also keeps a negative interval out of the
  // unsigned product below, where it would become enormous.
  if (options_.requestInterval <= 0 || std::exchange(previousHost_, host) != host) return;
  const uint64_t end = platform::Milliseconds() + options_.requestInterval * kSecond;
  for (uint64_t now; (now = platform::Milliseconds()) < end;) {
    // Rounded up, so that the display doesn't reach zero while the pause lasts: 14200 ms are shown
    // as 15 seconds.
    status_.Wait(FormatPrintf(messages_.String(msg::kWaitingSeconds), {(end - now + kSecond - 1) / kSecond}));
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
}

void Retrieval::Tell(Grabber::Stage stage, const Url& address, uint64_t received) {
  using enum Grabber::Stage;
  const auto text = [&](uint32_t number) { return std::string(messages_.String(number)); };
  switch (stage) {
    case kResolving:
      return status_.Wait(text(msg::kResolvingName) + ' ' + address.host);
    case kConnecting:
      return status_.Wait(text(msg::kConnecting) + ' ' + address.host);
    case kRequestSent:
      return status_.Wait(text(msg::kWaitingForResponse));
    case kReceiving:
      return status_.Wait(FormatPrintf(text(msg::kReceivedBytes), {received}));
    case kClosed:
      return status_.Wait(text(msg::kConnectionClosed));
    case kRedirected:
      return status_.Wait(text(msg::kRedirected));
  }
}

// Empty for one without a name.
std::string Retrieval::DescribeStatus(int32_t status) const {
  const auto found = std::ranges::find(kNamedStatuses, status);
  // The position in the table is the distance from the first message, so both must have the same
  // order. Status 404 is at index 19 and gets the message `kContinue` + 19.
  return found == std::end(kNamedStatuses) ? "" : messages_.String(msg::kContinue + (found - kNamedStatuses));
}

void Retrieval::LogInternetStatusMessage(int32_t status) const {
  if (status == 0)
    return messages_.FltLogMessage(msg::kNamedRequestStatus, {1, messages_.String(msg::kNoRequestStatus)});
  const std::string name = DescribeStatus(status);
  messages_.FltLogMessage(name.empty() ? msg::kRequestStatus : msg::kNamedRequestStatus, {status, name});
}

std::string Retrieval::Explain(const Answer& answer) const {
  if (answer.failure == Answer::kOther) return answer.detail;
  // The failures from `kNoSuchHost` on and the messages from `kServerNotKnown` on must have the
  // same order.
  if (answer.failure != Answer::kStatus)
    return messages_.String(msg::kServerNotKnown + answer.failure - Answer::kNoSuchHost);
  const std::string name = DescribeStatus(answer.status);
  return std::to_string(answer.status) + (name.empty() ? "" : ' ' + name);
}

std::string Retrieval::MakeFileName() {
  // This runs for each name, so creating the folder must also succeed if it already exists.
  // Numbers aren't reused, even after a file has been removed.
  if (const int error = folder_.Create())
    flt::Fail(messages_.FailBecause(TFERR_FILE, messages_.FileErrorText(error)));
  return folder_.GetPath() + '/' + std::to_string(++files_);
}

void Retrieval::RemoveFile(const Item& item) const {
  std::error_code stays;  // until the folder goes
  if (item.IsDownloaded()) std::filesystem::remove(item.file, stays);
}

}  // namespace html
