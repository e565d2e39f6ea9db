/*
 * Feeds records and links as tokens to the manager's writers, and turns error codes into
 * exceptions. A token source drives a sink, which passes each token to the write function. Writers
 * are closed even if sending failed, and only then are the codes checked, that of sending first.
 * The same path with a target that drops all bytes serves as a trial run before anything is
 * stored.
 */
#include "controls/document/editor/record_serialization.h"

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

// Writes all tokens from `source`. After a failure, stores the error text and returns a ZRCTRL_ code.
template <class Handle>
int32_t Send(const TokenSource& source, Handle* handle,
             int32_t (*write)(Handle*, uint32_t, uintptr_t, uintptr_t)) {
  int32_t code = ZRCTRL_OK;
  auto take = [&](uint32_t token, uintptr_t a, uintptr_t b) {
    code = controls::Ctl_SetManagerError(write(handle, token, a, b));
    return code == ZRCTRL_OK;
  };
  TokenSink sink(take);
  const int32_t walked = controls::Guarded([&] { source(sink); });
  // An exception from `source` takes precedence over the code of the last token.
  return walked ? walked : code;
}

void TryWriting(const TokenSource& source) {
  // Accepts all bytes without keeping them, so that only the manager's own rejection of a token
  // can make the trial fail.
  tagTAVWRITE nowhere{[](tagTAVWRITE*, const void*, uint32_t) { return 1; }};
  WriteTxr(source, &nowhere);
}

}  // namespace

void CheckReadable(const Record& record) {
  if (record.isError)
    throw common::CException(ZRCTRL_FAILED, record.blocks[0].paragraph->text.substr(0, record.Length() - 1));
}

void WriteTxr(const TokenSource& source, tagTAVWRITE* target) {
  tagTAVTXR* writer = nullptr;
  controls::Check(Tav_BeginWriteTxr(target, &writer));
  const int32_t sent = Send(source, writer, Tav_WriteTxr);
  // Throwing before this call would leave the writer open, so the result of sending is only
  // checked afterward.
  const int32_t ended = Tav_EndWriteTxr(writer);
  controls::CheckLibraryCode(sent);
  controls::Check(ended);
}

std::string GetStoredBytes(const TokenSource& source) {
  struct Target : tagTAVWRITE {
    std::string bytes;
  } target{{[](tagTAVWRITE* self, const void* bytes, uint32_t count) -> int {
    // An exception must not pass through the manager that calls this. If appending fails, the
    // result 0 reports the failure instead.
    return controls::Guarded([&] {
             static_cast<Target*>(self)->bytes.append(static_cast<const char*>(bytes), count);
           }) == ZRCTRL_OK;
  }}};
  WriteTxr(source, &target);
  return std::move(target.bytes);
}

void SendStoredBytes(std::string_view bytes, TokenSink& sink) {
  BytesReader source(bytes);
  const auto send = [](void* user, uint32_t token, uintptr_t a, uintptr_t b) -> int {
    auto& sink = *static_cast<TokenSink*>(user);
    // Both an exception and a refused token give 0, so the manager learns of either.
    return controls::Guarded([&] { sink.Send(token, a, b); }) == ZRCTRL_OK && !sink.IsRefused();
  };
  controls::Check(Tav_ReadTxr(&source, send, &sink));
}

bool AreStoredAlike(const Record& a, const Record& b) {
  const auto bytes = [](const Record& record) {
    return GetStoredBytes([&](TokenSink& sink) { WriteStoredTokens(WithNormalizedHeading(record), sink); });
  };
  // Length and level come first, because records that differ there needn't be serialized. Headings
  // are normalized on both sides, so differences that this removes don't count.
  return a.Length() == b.Length() && a.level == b.level && bytes(a) == bytes(b);
}

void CheckStorable(const Record& record) {
  TryWriting([&](TokenSink& sink) { WriteStoredTokens(record, sink); });
}

LinkPtr MakeStorableLink(const tagTAVLINKA* link, uint32_t token) {
  if (!link) return nullptr;
  const auto copy = std::make_shared<const Link>(Link::FromApiStruct(*link));
  const tagTAVLINKA record = copy->ToApiStruct();
  // Tests the copy instead of the caller's link, so that exactly what is returned has been
  // checked. The token carries the address of `record`, which must therefore live until the trial
  // ends.
  TryWriting([&](TokenSink& sink) { sink.Send(token, reinterpret_cast<uintptr_t>(&record)); });
  return copy;
}

tagTAVID WriteAndClose(tagTAVRECORD* writer, const Record& record) {
  const int32_t sent =
      Send([&](TokenSink& sink) { WriteStoredTokens(record, sink); }, writer, Tav_WriteRecordA);
  tagTAVID id{};
  // Closing supplies the ID, but the ID is only returned if both sending and closing succeeded.
  const int32_t closed = Tav_CloseRecord(writer, &id);
  controls::CheckLibraryCode(sent);
  controls::Check(closed);
  return id;
}

}  // namespace document
