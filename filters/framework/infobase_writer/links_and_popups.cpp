// The part of `ImportedDocumentWriter` that writes links, and texts that are separate from the records:
// popups, notes, named popups, headers and footers, information about the infobase, and captured text, which
// filters can insert repeatedly.
#include "filters/framework/infobase/adding_items_with_unique_names.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_writer/imported_document_writer.h"

namespace framework::infobase {
namespace {

using Kind = TextWriterState::Kind;

constexpr char kPopupField[] = "Popup", kNoteField[] = "Note";

// Copies the description of a popup to that of a note, so that `BeginPopup` can create both.
FLTNOTE ToNote(const FLTPOPUPLINK* popup) {
  FLTNOTE note{};
  // A popup without a description gets an empty note, for which `BeginPopup` uses the default
  // size, title and field.
  if (!popup) return note;
  note.title = popup->title;
  note.width = popup->width;
  note.height = popup->height;
  note.field = popup->field;
  return note;
}

// If `style` is empty, the link has no style.
void WriteLink(TokenSink& sink, uint32_t token, const common::LinkData& link, const tagTAVID& style,
               std::string_view content = {}) {
  // `WriteLinkData` fails only if a name, locator or query is too long. Their lengths have already been
  // limited.
  const std::vector<uint8_t> data = common::WriteLinkData(link).value();
  tagTAVLINKA record = common::MakeLink(link.type, data);
  // The record points to the content instead of holding it. The bytes are valid only until
  // `WriteToken` returns.
  record.content = content.data();
  record.contentLength = static_cast<uint32_t>(content.size());
  sink.WriteToken(token, ToInteger(&record), IsNone(style) ? 0 : ToInteger(&style));
}

// Returns whether an end code belongs to a popup or note that was rejected. If so, the code is
// used up and must not end an open context.
bool DecrementIfPositive(size_t& count) {
  if (count == 0) return false;
  --count;
  return true;
}

}  // namespace

template <class Text>
Text& ImportedDocumentWriter::Push(Kind kind, std::unique_ptr<Text> sink) {
  // The reference stays valid when the pointer is moved, because the sink itself doesn't move. It
  // can be used until the context is destroyed in `Pop`.
  Text& text = *sink;
  auto context = std::make_unique<TextWriterState>(host_, kind, std::move(sink));
  // The depth is derived from the surrounding context, so it must be set before the new context is
  // added and becomes the current one. A popup in a popup gets depth 2; a context that isn't like
  // a popup keeps the depth of its surroundings.
  context->popupDepth = Current().popupDepth + context->IsPopupLike();
  contexts_.push_back(std::move(context));
  return text;
}

// Returns no value if the code has nothing to do with links, so that the caller can try other
// functions.
std::optional<int32_t> ImportedDocumentWriter::WriteLinkCode(TFCODE code, const void* data,
                                                             uintptr_t number) {
  TextWriterState& context = Current();
  if (flt::FindDefaultLinkStyle(code)) {
    const int32_t result = BeginLink(code, data, number);
    // If the current context is still the same, no popup was opened, but its text and end code
    // will follow. Suppose an inner popup is rejected: the count becomes 1, the next
    // `TF_START_LINK_TEXT` reduces it to 0 and is refused, and only the one after that ends the
    // outer popup.
    if (code == TF_POPUP_LINK && &Current() == &context) ++context.rejectedPopups;
    return result;
  }
  tagTAVID id;
  switch (code) {
    case TF_END_LINK:
      if (!context.hasLink) return TFERR_REFUSED;
      context.EndLink();
      return 0;
    case TF_JUMPDEST:
      if (const int32_t result =
              links_.FindOrAddDestination(static_cast<const char*>(data), ToPointer<tagTAVID>(number), &id))
        return result;
      // The token carries the address of a local variable, so the ID is available only during this
      // call.
      context.sink->WriteToken(TXR_JUMPDEST, ToInteger(&id));
      return 0;
    case TF_BOOKMARK:
      if (const int32_t result =
              links_.FindOrAddBookmark(static_cast<const char*>(data), ToPointer<tagTAVID>(number), &id))
        return result;
      context.sink->WriteToken(TXR_BOOKMARK, ToInteger(&id));
      return 0;
    case TF_START_LINK_TEXT:
      // This code ends the text of the popup. The link text that follows goes to the surrounding
      // context, where `BeginLink` has already set `hasLink`.
      return DecrementIfPositive(context.rejectedPopups) ? TFERR_REFUSED : EndContext(Kind::kPopup);
    case TF_NOTE: {
      const int32_t result = BeginNote(static_cast<const FLTNOTE*>(data));
      if (&Current() == &context) ++context.rejectedNotes;
      return result;
    }
    case TF_END_NOTE:
      return DecrementIfPositive(context.rejectedNotes) ? TFERR_REFUSED : EndContext(Kind::kNote);
    default:
      return std::nullopt;
  }
}

// Returns no value for codes that don't begin, end or insert a separate text.
std::optional<int32_t> ImportedDocumentWriter::WriteNestingCode(TFCODE code, const void* data,
                                                                uintptr_t number) {
  const auto mode = static_cast<uint32_t>(number);
  for (const InformationProperty& information : kInformationProperties)
    if (code == information.code) return BeginInfobaseProperty(information.property, mode);
  switch (code) {
    // The first header or footer clears the flag and removes both old objects. Without clearing
    // it, a footer would delete the header that was written just before.
    case TF_HEADER:
    case TF_FOOTER: {
      // If a user imports a document into an empty infobase, the existing header and footer usually belong to
      // an earlier document that the user has deleted.
      if (std::exchange(replacesPageLayout_, false))
        for (const char* name : {kHeaderObject, kFooterObject})
          Tav_DestroyObjectA(infobase_, kLayoutClass, name);
      tagTAVID id;
      return BeginObjectText(Kind::kPageLayout, kLayoutClass,
                             code == TF_HEADER ? kHeaderObject : kFooterObject, mode, &id);
    }
    case TF_END_HEADER:
    case TF_END_FOOTER:
    case TF_END_RESOURCE:
      return EndResource();
    case TF_DEFINE_NAMED_POPUP:
      return BeginNamedPopup(*static_cast<const FLTNOTE*>(data), mode);
    case TF_END_NAMED_POPUP:
      return EndContext(Kind::kNamedPopup);
    case TF_RESERVED_D1:
      // For this code, `data` is a variable of the filter that receives the handle, so the `const`
      // has to be cast away.
      BeginCapturedText(static_cast<uintptr_t*>(const_cast<void*>(data)));
      return 0;
    case TF_RESERVED_D2:
      return EndContext(Kind::kCapture);
    case TF_RESERVED_D3:
      return InsertCapturedText(number);
    case TF_RESERVED_D4:
      // Frees the captured text. An unknown handle, or one that was already freed, is refused.
      return captures_.erase(number) > 0 ? 0 : TFERR_REFUSED;
    default:
      return std::nullopt;
  }
}

int32_t ImportedDocumentWriter::BeginLink(TFCODE code, const void* data, uintptr_t number) {
  TextWriterState& context = Current();
  // Links can't overlap, so an open one ends here. It stays ended even if the new link is rejected
  // below.
  context.EndLink();
  tagTAVID style;
  if (const int32_t result = links_.FindStyle(code, data, number, &style)) return result;

  if (code == TF_POPUP_LINK) {
    if (const int32_t result =
            BeginPopup(Kind::kPopup, ToNote(static_cast<const FLTPOPUPLINK*>(data)), style))
      return result;
  } else if (code == TFX_TAVLINK) {
    // The data is already a complete link record and is passed on unchanged.
    context.sink->WriteToken(TXR_LINK, ToInteger(data), IsNone(style) ? 0 : ToInteger(&style));
  } else {
    common::LinkData link;
    // The token is written only after the description has succeeded, so an error leaves no
    // incomplete link.
    if (const int32_t result = links_.DescribeLink(code, data, number, &link)) return result;
    WriteLink(*context.sink, TXR_LINK, link, style);
  }
  // `context` is still the context in which the link began, although a popup has made its own
  // context the current one. The link is thus open when the popup ends and its link text follows.
  context.hasLink = true;
  return 0;
}

int32_t ImportedDocumentWriter::BeginNote(const FLTNOTE* note) {
  TextWriterState& context = Current();
  // A paragraph can have one note. Notes inside popups or other notes are refused as well, with a
  // different code.
  if (context.paragraphHasNote) return TFERR_REFUSED;
  if (context.popupDepth > 0) return TFERR_NESTED_NOTE;
  // The mark is set before the note is opened and remains if that fails, so a further note in this
  // paragraph is refused too.
  context.paragraphHasNote = true;
  return BeginPopup(Kind::kNote, note ? *note : FLTNOTE{}, {});
}

// Begins a popup or note. A field surrounds its text, so that queries can distinguish it from the text of the
// record.
int32_t ImportedDocumentWriter::BeginPopup(Kind kind, const FLTNOTE& note, const tagTAVID& style) {
  // Reject popups that are nested too deeply, because they could not be exported again. Their text becomes
  // part of the surrounding popup.
  if (Current().popupDepth >= kMaxPopupDepth) return TFERR_REFUSED;
  const bool isNote = kind == Kind::kNote;
  tagTAVID field;
  const char* const fieldName = !IsEmpty(note.field) ? note.field : isNote ? kNoteField : kPopupField;
  // The field is found before the context is added. If this fails, the contexts are unchanged, and
  // `WriteLinkCode` recognizes the rejection by that.
  if (const int32_t result = links_.FindOrAddPopupField(fieldName, &field)) return result;

  common::LinkData link{common::LinkType::kPopup};
  link.width = PopupSizeOrDefault(note.width);
  link.height = PopupSizeOrDefault(note.height);
  link.text = note.title ? std::string(note.title, strnlen(note.title, kMaxNameLength))
                         : host_.Text(isNote ? msg::kNote : msg::kPopup);
  MemorySink& content = Push(kind, std::make_unique<MemorySink>(host_, pendingResult_));
  // The second argument is 1 where the field begins and 0 where it ends. Both tokens depend on the
  // same ID, so they are either both written or both left out.
  if (!IsNone(field)) content.WriteToken(TXR_FIELD, 1, ToInteger(&field));
  // `Pop` calls this after it has removed the popup's context, so `Current()` is then the
  // surrounding one, which receives the finished popup. The link data and style are copied because
  // the filter's structure may be gone by then, while `content` is kept alive by `Pop`.
  Current().storeContent = [this, &content, field, link = std::move(link), style, isNote] {
    if (!IsNone(field)) content.WriteToken(TXR_FIELD, 0, ToInteger(&field));
    WriteLink(*Current().sink, isNote ? TXR_NOTE : TXR_LINK, link, style, content.TakeBytes());
    return 0;
  };
  return 0;
}

// Opens a context whose text replaces an object when it ends. The object is created right away, so
// its ID is known before the text is complete.
int32_t ImportedDocumentWriter::BeginObjectText(Kind kind, const char* className, const char* name,
                                                uint32_t mode, tagTAVID* id) {
  int32_t result = FindOrAdd([&] { return Tav_GetObjectIDA(infobase_, className, name, id); },
                             [&] { return CreateEmptyObject(infobase_, className, name, id); });
  // In replace mode this stays empty, so the object is accepted without reading it. In other modes
  // an empty object is accepted too, such as a named popup that `FindNamedPopup` created for an
  // earlier link.
  std::string existing;
  if (result == TAV_OK && mode != FLTDEF_REPLACE) result = ReadObject(infobase_, *id, &existing, 1);
  if (result != TAV_OK) return host_.LogFailure(result, msg::kCannotDefineObject, name);
  if (!existing.empty()) return TFERR_KEPT;

  MemorySink& content = Push(kind, std::make_unique<MemorySink>(host_, pendingResult_));
  // The old content remains until the text is complete. The ID is copied because `id` points to a
  // variable of the caller.
  Current().storeContent = [this, &content, id = *id] {
    const int32_t stored = ReplaceObject(infobase_, id, content.TakeBytes());
    return stored == TAV_OK ? 0 : host_.LogFailure(stored, msg::kManagerError);
  };
  return 0;
}

int32_t ImportedDocumentWriter::BeginNamedPopup(const FLTNOTE& note, uint32_t mode) {
  tagTAVID id;
  const int32_t result =
      BeginObjectText(Kind::kNamedPopup, kNamedPopupClass, NullToEmpty(note.title), mode, &id);
  // A popup from another infobase isn't dropped if the name is taken, since its text may differ.
  // For other sources, the existing popup is kept.
  if (result == TFERR_KEPT && isFromInfobase_) return BeginOtherNamedPopup(note);
  return result == 0 ? SetNamedPopupSize(id, note) : result;
}

// Begins a named popup from an infobase although there already is one with this name. If their texts are
// different, a number is appended to the name of the new one, as for other objects.
int32_t ImportedDocumentWriter::BeginOtherNamedPopup(const FLTNOTE& note) {
  // The text can be compared only when it is complete, so the name is chosen when the context
  // ends. The title and size are copied for that time.
  MemorySink& content = Push(Kind::kNamedPopup, std::make_unique<MemorySink>(host_, pendingResult_));
  const std::string name = NullToEmpty(note.title);
  Current().storeContent = [this, &content, name, width = note.width, height = note.height] {
    const std::string bytes = content.TakeBytes();
    std::string storedName = name, existing;
    tagTAVID id;
    // Suppose "Help" exists. If its text equals the new one, `TAV_OK` ends the search and the
    // existing popup is used. If the text differs, `TAV_EXISTS` makes `AddWithFreeName` try
    // another name, for which the same test is repeated. A name that isn't found gets a new object
    // with the size and text.
    const int32_t result = AddWithFreeName(&storedName, [&](const char* tried) {
      if (Tav_GetObjectIDA(infobase_, kNamedPopupClass, tried, &id) == TAV_OK) {
        const int32_t read = ReadObject(infobase_, id, &existing);
        return read == TAV_OK && existing != bytes ? TAV_EXISTS : read;
      }
      const int32_t created = CreateEmptyObject(infobase_, kNamedPopupClass, tried, &id);
      if (created != TAV_OK) return created;
      SetNamedPopupSize(id, {.width = width, .height = height});
      return ReplaceObject(infobase_, id, bytes);
    });
    if (result != TAV_OK) return host_.LogFailure(result, msg::kCannotDefineObject, name.c_str());
    // Links refer to the popup by its original name, so `FindNamedPopup` needs this entry to find
    // the chosen object.
    objects_.SetRenamedObject(kNamedPopupClass, name.c_str(), id);
    return 0;
  };
  return 0;
}

int32_t ImportedDocumentWriter::SetNamedPopupSize(const tagTAVID& id, const FLTNOTE& note) {
  // The height is in the upper 16 bits and the width in the lower ones. A width of 0 becomes 2880
  // (0x0B40); with a height of 1440 (0x05A0), the value is 0x05A00B40, stored as the bytes 40 0B
  // A0 05.
  uint8_t size[4];
  common::StoreLittleEndian<uint32_t>(size,
                                      PopupSizeOrDefault(note.height) << 16 | PopupSizeOrDefault(note.width));
  // If the size can't be stored, only log this. After an error, the filter would leave out the text and the
  // end of the popup, which has already been opened.
  if (Properties(infobase_, id).Write(kSizeProperty, {reinterpret_cast<const char*>(size), sizeof size}) !=
      TAV_OK)
    host_.LogFailure(0, msg::kCannotDefineObject, NullToEmpty(note.title));
  return 0;
}

int32_t ImportedDocumentWriter::BeginInfobaseProperty(const char* propertyName, uint32_t mode) {
  const Properties properties(infobase_);
  std::string existing = mode == FLTDEF_REPLACE ? "" : properties.Read(propertyName).value_or("");
  // Without its terminator, a value that consists only of a null character counts as empty, and
  // appended text doesn't end up behind the null character.
  if (existing.ends_with('\0')) existing.pop_back();
  if (!existing.empty() && mode != FLTDEF_APPEND) return TFERR_KEPT;

  // In append mode, the sink starts with the existing text, so that writing the property later
  // stores the old and new text together.
  PlainTextSink& content =
      Push(Kind::kInformation, std::make_unique<PlainTextSink>(pendingResult_, std::move(existing)));
  // Only the pointer `propertyName` is copied, so the name must exist until the context ends. The
  // names from `kInformationProperties` do.
  Current().storeContent = [this, &content, properties, propertyName] {
    const int32_t stored = properties.Write(propertyName, content.TakeText());
    return stored == TAV_OK ? 0 : host_.LogFailure(stored, msg::kCannotDefine, host_.Text(msg::kProperty));
  };
  return 0;
}

void ImportedDocumentWriter::BeginCapturedText(uintptr_t* handle) {
  MemorySink& content = Push(Kind::kCapture, std::make_unique<MemorySink>(host_, pendingResult_));
  *handle = ++lastCapture_;
  // The text is stored under its handle only when the capture ends. A capture that tries to insert
  // itself is therefore refused, because its handle isn't in the map yet.
  Current().storeContent = [this, &content, handle = *handle] {
    captures_[handle] = content.TakeBytes();
    return 0;
  };
}

int32_t ImportedDocumentWriter::InsertCapturedText(uintptr_t handle) {
  const auto capture = captures_.find(handle);
  if (capture == captures_.end()) return TFERR_REFUSED;
  // Limits the size of a record. Otherwise, a small file could insert the same captured text any number of
  // times.
  constexpr uint64_t kMaxReplayedBytes = 64 << 20;
  // Once the limit is exceeded, further insertions are left out without an error, so the rest of
  // the document is still imported.
  if (replayedBytes_ > kMaxReplayedBytes) return 0;
  // The extra 1 makes empty texts count as well. With captured texts of 1 MiB (1,048,576 bytes),
  // 63 insertions fit, and the 64th raises the sum to 67,108,928, which exceeds 67,108,864. The
  // sum then stays above the limit, so the message below isn't repeated.
  replayedBytes_ += capture->second.size() + 1;
  if (replayedBytes_ > kMaxReplayedBytes) {
    host_.Log(msg::kTooMuchReplayed, uint32_t{kMaxReplayedBytes >> 20});
    return 0;
  }
  // An exception must not leave this `noexcept` function. Lack of memory is therefore noted in
  // `pendingResult_`, and 0 reports the failure to the parser.
  const auto write = [](void* self, uint32_t token, uintptr_t a, uintptr_t b) noexcept {
    ImportedDocumentWriter& writer = *static_cast<ImportedDocumentWriter*>(self);
    try {
      writer.Current().sink->WriteToken(token, a, b);
      // These tokens go directly to the sink, so the state of the paragraph has to be updated
      // here.
      writer.Current().paragraphHasText |= token == TXR_TEXT;
      if (token == TXR_END_PARA || token == TXR_END_TABLE) writer.Current().paragraphHasText = false;
      return 1;
    } catch (const std::bad_alloc&) {
      writer.pendingResult_.Note(TFERR_MEMORY);
      return 0;
    }
  };
  return ParseRecordText(capture->second, write, this) ? 0 : host_.LogFailure(TAV_FAILED, msg::kManagerError);
}

// Only the innermost context can end. If it is of another kind, the code is refused and all
// contexts stay open.
int32_t ImportedDocumentWriter::EndContext(Kind kind) {
  return Current().kind == kind ? Pop() : TFERR_REFUSED;
}

int32_t ImportedDocumentWriter::EndResource() {
  // The codes that lead here are interchangeable: each ends a header, a footer or an information
  // text, whichever is open.
  if (Current().kind == Kind::kPageLayout || Current().kind == Kind::kInformation) return Pop();
  host_.Log(msg::kNoResourceOpen);
  return TFERR_REFUSED;
}

int32_t ImportedDocumentWriter::Pop() {
  // The context is removed first, so that `storeContent` sees the surrounding one as the current
  // one. `ended` keeps the sink alive, to which that function holds a reference.
  const std::unique_ptr<TextWriterState> ended = std::move(contexts_.back());
  contexts_.pop_back();
  // An open table and open spans must be ended before `storeContent` takes the bytes. Otherwise,
  // their end tokens would be missing from the stored text.
  if (ended->table.IsOpen()) ended->table.EndTable(nullptr);
  ended->EndSpans();
  return ended->storeContent();
}

}  // namespace framework::infobase
