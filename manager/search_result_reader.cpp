// Sends the records of a page to the client as tokens. Records are taken from the cache until the first one
// that is missing there. This record and all following ones are read with a single call to the server.
#include "common/record_text_parser.h"
#include "language/enu/strings.h"
#include "manager/binder.h"
#include "manager/infobase.h"

namespace manager {
namespace {

class PageReader {
 public:
  PageReader(CPage& page, TXRPROC proc, void* user) : page_(page), proc_(proc), user_(user) {}

  void Read(uint32_t first, uint32_t count) {
    if (count == 0) return;
    if (const auto& known = page_.GetCachedResults().count) {
      if (first >= known->view) common::CException::Throw(TAV_END_OF_DATA, msg::kNoMoreData);
      count = std::min(count, known->view - first);
    }
    for (index_ = first; count > 0 && !IsStopped(); --count) {
      const RecordText text = page_.Find(index_);
      if (!text) return ReadFromServer(count);
      Send(*text);
      ++index_;
    }
  }

 private:
  bool IsStopped() const { return isStopped_ || page_.isClosed || page_.infobase.isClosed; }

  // Called before each record is sent. If another record was sent before it, sends a break to separate the
  // two.
  void SendBreak() {
    if (!isBreakDue_ || IsStopped()) return;
    isBreakDue_ = false;
    if (!proc_(user_, TXR_RECORD_BREAK, 0, 0)) isStopped_ = true;
  }

  void Send(const std::vector<uint8_t>& text) {
    SendBreak();
    if (IsStopped()) return;
    isStopped_ = common::CReadSIF(&PassToken, this, text).WasStopped();
    isBreakDue_ = true;
  }

  // If the client closes the page in its callback, it doesn't get any further tokens.
  static int PassToken(void* context, uint32_t token, uintptr_t a, uintptr_t b) {
    const auto& reader = *static_cast<PageReader*>(context);
    return reader.proc_(reader.user_, token, a, b) && !reader.IsStopped();
  }

  void ReadFromServer(uint32_t count) {
    const bool hasSent = isBreakDue_;
    changes_ = page_.ChangeCount();
    version_ = page_.infobase.GetVersion();
    char error[SRV_ERROR_SIZE] = "";
    const int32_t result =
        page_.infobase.TryCallServer(page_.infobase.srv.Srv_ReadPageRecords, error, page_.handle, index_,
                                     count, 0u, &TakeBytes, static_cast<void*>(this));
    if (failure_) std::rethrow_exception(failure_);
    if (result == TAV_CHANGED) page_.ClearRecordCache();
    // If the last record of the page came from the cache, it isn't an error that the server has no further
    // records.
    if (result == TAV_END_OF_DATA && hasSent) return;
    if (result != 0) ThrowServerError(result, error);
    if (record_) FinishRecord();
  }

  // The server calls this function to deliver the text of the records. A long text is delivered in several
  // pieces.
  static int32_t TakeBytes(void* context, const tagTAVID* record, const void* bytes,
                           uint32_t count) noexcept {
    auto& reader = *static_cast<PageReader*>(context);
    try {
      return reader.Take(*record, static_cast<const uint8_t*>(bytes), count);
    } catch (...) {
      reader.failure_ = std::current_exception();
      return 0;
    }
  }

  bool Take(const tagTAVID& record, const uint8_t* bytes, uint32_t count) {
    if (record_ != record) {
      if (record_) FinishRecord();
      SendBreak();
      if (IsStopped()) return false;
      record_ = record;
    }
    text_.insert(text_.end(), bytes, bytes + count);
    return true;
  }

  // Sends a complete record to the client. Also adds it to the cache, unless something has changed while the
  // server was reading. In that case, the text may be outdated and must be read again next time.
  void FinishRecord() {
    text_.shrink_to_fit();
    const auto text = std::make_shared<const std::vector<uint8_t>>(std::move(text_));
    text_.clear();
    record_.reset();
    if (page_.ChangeCount() == changes_ && page_.infobase.GetVersion() == version_) page_.Add(index_, text);
    ++index_;
    Send(*text);
  }

  CPage& page_;
  const TXRPROC proc_;
  void* const user_;
  bool isStopped_ = false;
  bool isBreakDue_ = false;

  uint32_t index_ = 0;
  std::optional<tagTAVID> record_;  // the record whose text is being received
  std::vector<uint8_t> text_;
  uint32_t changes_ = 0;
  uint32_t version_ = 0;
  std::exception_ptr failure_;
};

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_ReadPageRecordsA(tagTAVPAGE* page, uint32_t first, uint32_t count, TXRPROC proc, void* user) {
  return RunApiCall([&] { PageReader(Get(page), proc, user).Read(first, count); });
}
