// Exported functions that return the position of the selection and the attributes of the selected text.
#include "controls/document/api/exception_safe_api_wrappers.h"
#include "controls/document/view/strings.enu.h"

using namespace document;

namespace {

// Returns a copy, so callers can use it after the call into the window has ended. After a failure
// they get an empty value and no error code.
Selection GetSelection(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return view.GetSelection(); });
}

// Like the other helpers that return references, this one is meant for use inside a call into the
// window, while the view's records stay in place.
const Record& FirstRecord(DocumentViewModel& view) {
  return view.Records().Text(view.GetSelection().start.record);
}

const Paragraph& FirstParagraph(DocumentViewModel& view) {
  return *view.Records().Locate(view.GetSelection().start).paragraph;
}

// The view decides which run stands for the character attributes, so this need not be the run at
// the start of the selection.
const Run& ReportedRun(DocumentViewModel& view) {
  return *view.GetReportedLocation().run;
}

// Links have a location of their own, so the link functions use this and not `ReportedRun`.
const Run& LinkRun(DocumentViewModel& view) {
  return *GetLinkLocation(view.Records(), view.GetSelection()).run;
}

// Looks at the caret's paragraph, whereas the paragraph attributes come from the start of the
// selection. The pointer is null if the paragraph has no note.
const LinkPtr& CaretNote(DocumentViewModel& view) {
  return view.Records().Locate(view.GetSelection().caret).paragraph->note;
}

uint32_t CountSelectedRecords(DocumentViewModel& view) {
  // Both ends are included: records 4 to 6 make 3.
  return GetLastSelectedRecord(view.Records(), view.GetSelection()) - view.GetSelection().start.record + 1;
}

// Gives the three answers used by the getters below: 0 for absent, 1 for present, DOCUMENT_MIXED
// if the selection varies. Mixed takes precedence over the other two.
int32_t DescribePresence(bool isPresent, bool isMixed) {
  return isMixed ? DOCUMENT_MIXED : isPresent;
}

int32_t WriteId(tagTAVID* out, const tagTAVID& id, bool isMixed) {
  // The id is written even if the selection is mixed or the id is none, so the host must look at
  // the result to know what it means. Hosts that need only the result may pass null.
  if (out) *out = id;
  return DescribePresence(!IsNone(id), isMixed);
}

uint32_t WriteIds(tagTAVID* out, uint32_t capacity, const std::vector<tagTAVID>& ids) {
  // With 5 ids and a capacity of 3, the first 3 are written and 3 is returned. The matching count
  // function tells the host how large the array must be.
  const auto count = static_cast<uint32_t>(std::min<size_t>(capacity, ids.size()));
  std::copy_n(ids.begin(), count, out);
  return count;
}

int32_t GetMark(ZWND window, Mark::Kind kind, tagTAVID* id) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const Mark* const mark = FindMark(view.Records(), view.GetSelection(), kind);
    // Without a mark, `id` is left as it was. A single mark is looked up, so the result is not
    // DOCUMENT_MIXED.
    return mark ? WriteId(id, mark->id, false) : 0;
  });
}

uint32_t GetBufferSize(const LinkPtr& link) {
  // The struct and both strings share one block without terminators: 5 bytes of data and 3 of
  // content need 8 bytes more than the struct. No link needs 0 bytes.
  return link ? static_cast<uint32_t>(sizeof(tagTAVLINKA) + link->data.size() + link->content.size()) : 0;
}

// Copies the link into the buffer, followed by its data and content. Returns false if the buffer is too
// small.
bool CopyLink(const LinkPtr& link, tagTAVLINKA* buffer, uint32_t size) {
  // `link` must not be null. Its size would be 0, so this test would let it through, and callers
  // check for it first.
  if (!buffer || size < GetBufferSize(link)) return false;
  // The data starts directly behind the struct.
  char* const data = reinterpret_cast<char*>(buffer + 1);
  // `copy` returns the number of characters written, so the content begins where the data ends.
  char* const content = data + link->data.copy(data, link->data.size());
  link->content.copy(content, link->content.size());
  *buffer = link->ToApiStruct();
  // Must come after the assignment, which sets the whole struct. From here on the pointers lead
  // into the caller's buffer, so the result does not depend on the document any more.
  buffer->data = data;
  buffer->content = content;
  return true;
}

}  // namespace

uint32_t Document_GetCaretRecord(ZWND window) {
  return GetSelection(window).caret.record;
}

uint32_t Document_GetCaretPos(ZWND window) {
  // The offset is taken from `CaretEdge`, while `Document_GetCaretRecord` takes the record from
  // `caret` itself. The anchor functions are split in the same way.
  return GetSelection(window).CaretEdge().offset;
}

uint32_t Document_GetAnchorRecord(ZWND window) {
  return GetSelection(window).anchor.record;
}

uint32_t Document_GetAnchorPos(ZWND window) {
  return GetSelection(window).AnchorEdge().offset;
}

int32_t Document_IsSelection(ZWND window) {
  return !GetSelection(window).IsEmpty();
}

int32_t Document_IsSelObject(ZWND window) {
  // Tells a selected object from selected text; `Document_GetPicture` gives the details.
  return GetSelection(window).kind == Selection::Kind::kObject;
}

int32_t Document_IsSelWithinPara(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return view.GetSelection().isInParagraph; });
}

int32_t Document_IsSelWithinCell(ZWND window) {
  return GetSelection(window).isInCell;
}

int32_t Document_IsSelWithinTable(ZWND window) {
  return GetSelection(window).isInTable;
}

int32_t Document_GetRect(ZWND window, uint32_t firstRecord, uint32_t firstOffset, uint32_t secondRecord,
                         uint32_t secondOffset, ZRECT* rect) {
  // Measures the range that the host passes, which need not be selected. `rect` must not be null.
  return CallDocument(window, [&](DocumentViewModel& view) {
    *rect = GetRangeBounds(view, {firstRecord, firstOffset}, {secondRecord, secondOffset});
  });
}

int32_t Document_GetCharStyle(ZWND window, tagTAVID* style) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    // The id is that of the reported run, even if other selected runs have another style. The
    // result then is DOCUMENT_MIXED.
    return WriteId(style, ReportedRun(view).attributes->style, view.GetMixedAttributes().charStyle);
  });
}

void Document_GetCharOverrides(ZWND window, tagTAVCHARA* format) {
  // Only the settings made directly on the run, without those that come from styles. The error
  // code is dropped, because the function returns nothing.
  CallDocument(window, [&](DocumentViewModel& view) { *format = ReportedRun(view).attributes->local; });
}

void Document_GetCharFormat(ZWND window, tagTAVCHARA* format) {
  CallDocument(window, [&](DocumentViewModel& view) {
    const Selection& selection = view.GetSelection();
    *format = view.Records().GetLayout(selection.start.record).GetCharLook(view.GetReportedLocation()).format;
    // Clears the bits of the attributes that vary within the selection, so if bold text is
    // selected together with plain text, the host can see that the value holds for only a part. It
    // follows the assignment, which also sets the mask.
    format->mask = ~view.GetMixedAttributes().characters;
  });
}

int32_t Document_GetParaStyle(ZWND window, tagTAVID* style) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    // Paragraph attributes are read from the first selected paragraph, and the mixed flag covers
    // the rest.
    return WriteId(style, FirstParagraph(view).attributes->style, view.GetMixedAttributes().paraStyle);
  });
}

void Document_GetParaOverrides(ZWND window, tagTAVPARA* format) {
  CallDocument(window, [&](DocumentViewModel& view) { *format = FirstParagraph(view).attributes->local; });
}

void Document_GetParaFormat(ZWND window, tagTAVPARA* format) {
  CallDocument(window, [&](DocumentViewModel& view) {
    *format = view.GetTypesetter().GetParaLook(FirstRecord(view).level, FirstParagraph(view)).format;
    // The same masking as for characters. The format above is resolved from the record's level as
    // well as from the paragraph.
    format->mask = ~view.GetMixedAttributes().paragraphs;
  });
}

int32_t Document_GetHighlighter(ZWND window, tagTAVID* highlighter) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    return WriteId(highlighter, ReportedRun(view).attributes->highlighter,
                   view.GetMixedAttributes().highlighter);
  });
}

int32_t Document_GetHeading(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    return DescribePresence(ReportedRun(view).isHeading, view.GetMixedAttributes().heading);
  });
}

int32_t Document_GetLevel(ZWND window, tagTAVID* level) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    if (level) *level = FirstRecord(view).level;
    // Levels belong to whole records. One record gives 1, and several give DOCUMENT_MIXED without
    // a comparison of their levels, so 0 appears only after a failure.
    return DescribePresence(true, CountSelectedRecords(view) > 1);
  });
}

int32_t Document_GetTagRecordState(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    // The flag comes from the first selected record, which `UpdateTags` keeps current after tags
    // change.
    return DescribePresence(FirstRecord(view).isTagged, view.GetMixedAttributes().tagged);
  });
}

int32_t Document_GetDestination(ZWND window, tagTAVID* destination) {
  return GetMark(window, Mark::Kind::kDestination, destination);
}

int32_t Document_GetBookmark(ZWND window, tagTAVID* bookmark) {
  return GetMark(window, Mark::Kind::kBookmark, bookmark);
}

int32_t Document_GetFields(ZWND window, DOCUMENTIDPROC proc, void* user) {
  return CallDocument(window, [&](DocumentViewModel& view) {
    ForEachSelectedField(view.Records(), view.GetSelection(), [&](const tagTAVID& field) {
      // The callback may destroy the window, and the view with it. So the walk goes on only if the
      // callback returns nonzero and the window still exists.
      return proc(user, &field) && desk::Wnd_Exists(window);
    });
  });
}

int32_t Document_GetGroups(ZWND window, DOCUMENTIDPROC proc, void* user) {
  return CallDocument(window, [&](DocumentViewModel& view) {
    // Limits the walk to the records that `CountSelectedRecords` counts.
    uint32_t remaining = CountSelectedRecords(view);
    ForEachSelectedRecord(view.Records(), view.GetSelection(),
                          [&](const Record& record, const SelectedPart&) {
                            const auto visit = [&](const tagTAVID& group) {
                              return proc(user, &group) && desk::Wnd_Exists(window);
                            };
                            // `all_of` stops at the first group for which `visit` returns false,
                            // and a record without groups passes. For 3 records, `remaining` drops
                            // to 0 after the third, which ends the walk. A group that several
                            // records share is passed once for each of them.
                            return std::ranges::all_of(record.groups, visit) && --remaining > 0;
                          });
  });
}

uint32_t Document_GetCaretFieldCount(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    // Gives the capacity that `Document_GetCaretFields` needs to return the complete list.
    return static_cast<uint32_t>(ReportedRun(view).attributes->fields.size());
  });
}

uint32_t Document_GetCaretFields(ZWND window, tagTAVID* fields, uint32_t capacity) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    return WriteIds(fields, capacity, ReportedRun(view).attributes->fields);
  });
}

uint32_t Document_GetCaretGroupCount(ZWND window) {
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return static_cast<uint32_t>(FirstRecord(view).groups.size()); });
}

uint32_t Document_GetCaretGroups(ZWND window, tagTAVID* groups, uint32_t capacity) {
  // Groups belong to the record, so they come from the first selected record and not from a run.
  return GetFromDocument(
      window, [&](DocumentViewModel& view) { return WriteIds(groups, capacity, FirstRecord(view).groups); });
}

int32_t Document_GetLinkTypeA(ZWND window, char* type) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const LinkPtr& link = LinkRun(view).link;
    // Copies at most TAV_NAME_SIZE - 1 characters and ends them with a zero: a type of 4
    // characters puts it at index 4. The buffer must hold TAV_NAME_SIZE characters. Without a link
    // it stays unchanged.
    if (link && type) type[link->type.copy(type, TAV_NAME_SIZE - 1)] = 0;
    return DescribePresence(link != nullptr, view.GetMixedAttributes().link);
  });
}

int32_t Document_GetLinkStyle(ZWND window, tagTAVID* style) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const Run& run = LinkRun(view);
    // A run without a link yields the empty id, so the result is 0 unless the selection is mixed.
    return WriteId(style, run.link ? run.attributes->linkStyle : tagTAVID{},
                   view.GetMixedAttributes().linkStyle);
  });
}

int32_t Document_GetLink(ZWND window, tagTAVLINKA* buffer, uint32_t size) {
  return GetFromDocument(window, [&](DocumentViewModel& view) {
    const LinkPtr& link = LinkRun(view).link;
    // The result tells whether there is a link, not whether it was copied. Nothing is written if
    // the buffer is null or smaller than `Document_GetLinkSize` says.
    if (link) CopyLink(link, buffer, size);
    return DescribePresence(link != nullptr, view.GetMixedAttributes().link);
  });
}

uint32_t Document_GetLinkSize(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return GetBufferSize(LinkRun(view).link); });
}

uint32_t Document_GetNoteSize(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return GetBufferSize(CaretNote(view)); });
}

int32_t Document_GetNote(ZWND window, tagTAVLINKA* buffer, uint32_t size) {
  return CallDocument(window, [&](DocumentViewModel& view) {
    // Checked first, since `CopyLink` needs a link. Both failures give the same code, and only the
    // message differs.
    if (!CaretNote(view)) controls::Fail(ZRCTRL_FAILED, msg::kNoNoteHere);
    if (!CopyLink(CaretNote(view), buffer, size)) controls::Fail(ZRCTRL_FAILED, msg::kNoteTooLong);
  });
}

int32_t Document_GetPicture(ZWND window, tagTAVXPICTURE* picture, tagTAVID* id, int32_t* naturalWidth,
                            int32_t* naturalHeight) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    const ObjectPtr object = document.SelectedObject();
    // Returns 0 if no object is selected, and leaves the output variables alone.
    if (!object) return false;
    // Determined before anything is written, so if this throws, the caller's variables are
    // unchanged.
    const ZSIZE natural = document.GetNaturalSize(object);
    // Each output is optional, so the host can ask for just the id or just the size.
    if (picture) *picture = object->picture;
    if (id) *id = object->id;
    if (naturalWidth) *naturalWidth = natural.width;
    if (naturalHeight) *naturalHeight = natural.height;
    return true;
  });
}

int32_t Document_ExecuteVerb(ZWND window, int32_t verb) {
  return CallDocument(window, [&](DocumentWindow& document) { document.ExecuteVerb(verb); });
}

int32_t Document_EnumVerbsA(ZWND window, ObjVerbProc proc, void* user) {
  return CallDocument(window, [&](DocumentWindow& document) {
    // The result of the handler goes to `CallSelectedObject`. The outer lambda returns nothing, so
    // the host sees an error only if an exception is thrown, and otherwise gets 0.
    document.CallSelectedObject(
        [&](controls::CHandlerObject& handler) { return handler.EnumVerbs(proc, user); });
  });
}

int32_t Document_AddPages(ZWND window, ObjPageProc proc, void* user) {
  return CallDocument(window, [&](DocumentWindow& document) {
    // Works like `Document_EnumVerbsA`; `proc` and `user` are passed to the handler as they are.
    document.CallSelectedObject(
        [&](controls::CHandlerObject& handler) { return handler.AddPages(proc, user); });
  });
}
