// Exported functions for the display options of a document window, for scrolling, and for its print options.
#include "controls/document/api/exception_safe_api_wrappers.h"

using namespace document;

namespace {

// Forwards calls on a window handle to the document behind it, to read or change display switches,
// zoom, margins, wallpaper, scroll position and print settings. The work runs in callbacks given
// to GetFromDocument(), CallDocument(), UpdateView() or Navigate(), which receive either the
// DocumentWindow or its DocumentViewModel. Switches in the typesetter's settings are changed by
// applying a modified copy, while values in Options are written in place, some of them followed by
// a repaint. A saved view is restored in two steps, first the record and then the line within it.
constexpr uint32_t kMaxPrintColumns = 5;

// Converts the previous state of a switch to the result of its setter: -1 if it was on, else 0.
int32_t ToSwitchResult(bool wasOn) {
  return wasOn ? -1 : 0;
}

// The member pointer selects the switch, so one function serves all the getters for
// DisplayOptions. The bool becomes 1 or 0 here, not the -1 that the setters return.
int32_t GetDisplayOption(ZWND window, bool DisplayOptions::*option) {
  return GetFromDocument(
      window, [&](DocumentViewModel& view) { return view.GetTypesetter().GetSettings().display.*option; });
}

int32_t SetDisplayOption(ZWND window, bool DisplayOptions::*option, bool on) {
  // The old state has to be read before ApplySettings() replaces it, because the result reports
  // what was set before the call.
  const bool wasOn = GetDisplayOption(window, option);
  UpdateView(window, [&](DocumentViewModel& view) {
    // Works on a copy, so the other settings keep their values and the change reaches the view
    // only through ApplySettings().
    LayoutSettings setting = view.GetTypesetter().GetSettings();
    setting.display.*option = on;
    view.ApplySettings(setting);
  });
  return ToSwitchResult(wasOn);
}

template <class Value>
Value GetOption(ZWND window, Value Options::*option) {
  return GetFromDocument(window, [&](DocumentWindow& document) { return document.GetOptions().*option; });
}

// Sets the option and returns its previous value.
template <class Value>
Value SetOption(ZWND window, Value Options::*option, std::type_identity_t<Value> value) {
  // The type_identity_t parameter takes no part in deduction, so Value comes from the member
  // pointer alone. That lets callers pass an int32_t for a bool option, or a braced list for the
  // page margins.
  return GetFromDocument(
      window, [&](DocumentWindow& document) { return std::exchange(document.GetOptions().*option, value); });
}

void Repaint(ZWND window) {
  CallDocument(window, [](DocumentWindow& document) { document.Repaint(); });
}

// Repaints only if the value really changes. The parameter is a bool, so any nonzero number from
// the host counts as on: passing 2 while the option is already on causes no repaint.
bool SetPaintedOption(ZWND window, bool Options::*option, bool on) {
  const bool wasOn = SetOption(window, option, on);
  if (wasOn != on) Repaint(window);
  return wasOn;
}

}  // namespace

// Returns the zoom that applied before the call, so it is read first.
uint32_t Document_SetZoom(ZWND window, uint32_t percent) {
  const uint32_t previous = Document_GetZoom(window);
  CallDocument(window, [&](DocumentWindow& document) {
    // Limits the unsigned value before the cast, so that a huge one can't turn negative:
    // 3000000000 becomes 2147483647.
    document.SetZoom(static_cast<int32_t>(std::min<uint32_t>(percent, INT32_MAX)));
  });
  return previous;
}

uint32_t Document_GetZoom(ZWND window) {
  return GetFromDocument(window,
                         [](DocumentWindow& document) { return static_cast<uint32_t>(document.Zoom()); });
}

int32_t Document_SetMargin(ZWND window, int32_t margin) {
  const int32_t previous = Document_GetMargin(window);
  // The margin is set by a resize that passes the current size again, so only the margin differs.
  UpdateView(window, [&](DocumentViewModel& view) { view.Resize(view.GetViewport().Size(), margin); });
  return previous;
}

int32_t Document_GetMargin(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return view.GetViewport().Margin(); });
}

// A negative width is treated as 0.
void Document_SetMostTextWidth(ZWND window, int32_t twips) {
  UpdateView(window, [&](DocumentViewModel& view) { view.SetMaxTextWidth(std::max(twips, 0)); });
}

// Any nonzero value switches the option on. The result is -1 if it was on before and 0 if it was
// off, as for the other setters built on ToSwitchResult().
int32_t Document_SetShowHidden(ZWND window, int32_t on) {
  return SetDisplayOption(window, &DisplayOptions::hidden, on);
}

int32_t Document_GetShowHidden(ZWND window) {
  return GetDisplayOption(window, &DisplayOptions::hidden);
}

int32_t Document_SetShowField(ZWND window, int32_t on) {
  return SetDisplayOption(window, &DisplayOptions::fields, on);
}

int32_t Document_GetShowField(ZWND window) {
  return GetDisplayOption(window, &DisplayOptions::fields);
}

int32_t Document_SetShowLink(ZWND window, int32_t on) {
  return SetDisplayOption(window, &DisplayOptions::links, on);
}

int32_t Document_GetShowLink(ZWND window) {
  return GetDisplayOption(window, &DisplayOptions::links);
}

int32_t Document_SetShowHighlighter(ZWND window, int32_t on) {
  return SetDisplayOption(window, &DisplayOptions::highlighters, on);
}

int32_t Document_GetShowHighlighter(ZWND window) {
  return GetDisplayOption(window, &DisplayOptions::highlighters);
}

// This switch is in Options and not in the layout settings, so changing it repaints the window
// without applying new settings to the view.
int32_t Document_SetShowCodes(ZWND window, int32_t on) {
  return ToSwitchResult(SetPaintedOption(window, &Options::showsCodes, on));
}

// Returns 1 for on, whereas the setter reports an earlier on as -1.
int32_t Document_GetShowCodes(ZWND window) {
  return GetOption(window, &Options::showsCodes);
}

void Document_SetShowSelection(ZWND window, int32_t on) {
  SetPaintedOption(window, &Options::showsSelection, on);
}

int32_t Document_GetShowSelection(ZWND window) {
  return GetOption(window, &Options::showsSelection);
}

// Only stores the flag. It neither repaints nor reports the previous state.
void Document_SetReadOnly(ZWND window, int32_t on) {
  SetOption(window, &Options::isReadOnly, on);
}

int32_t Document_GetReadOnly(ZWND window) {
  return GetOption(window, &Options::isReadOnly);
}

int32_t Document_SetUpdate(ZWND window, int32_t on) {
  // Must be read before SetRepaintingEnabled() changes it. Hosts can use the result to put the
  // earlier state back, since -1 counts as on when it is passed in again.
  const bool wasOn = Document_GetUpdate(window);
  CallDocument(window, [&](DocumentWindow& document) { document.SetRepaintingEnabled(on); });
  return ToSwitchResult(wasOn);
}

int32_t Document_GetUpdate(ZWND window) {
  return GetFromDocument(window, [](DocumentWindow& document) { return document.IsRepaintingEnabled(); });
}

void Document_Update(ZWND window) {
  CallDocument(window, [](DocumentWindow& document) { document.PaintNow(); });
}

// Returns the previous state as 1 or 0, without the conversion to -1 that the show switches use.
int32_t Document_SetPaintObjectsInIdle(ZWND window, int32_t on) {
  return SetOption(window, &Options::paintsObjectsInIdle, on);
}

int32_t Document_GetPaintObjectsInIdle(ZWND window) {
  return GetOption(window, &Options::paintsObjectsInIdle);
}

// The palette argument is ignored; the call does nothing but request a repaint.
void Document_SetPalette(ZWND window, void*) {
  Repaint(window);
}

uint32_t Document_SetWallpaperOptions(ZWND window, uint32_t options) {
  Repaint(window);
  return GetFromDocument(window, [&](DocumentWindow& document) {
    // Stores the new options and returns the old ones in one step.
    return std::exchange(document.GetWallpaper().options, options);
  });
}

uint32_t Document_GetWallpaperOptions(ZWND window) {
  return GetFromDocument(window, [](DocumentWindow& document) { return document.GetWallpaper().options; });
}

int32_t Document_SetWallpaperObjectNameA(ZWND window, const char* name) {
  return CallDocument(window, [&](DocumentWindow& document) {
    document.Repaint();
    // The name is handled together with the infobase the window is bound to, and the result of
    // this call is passed on to the host.
    return controls::Wallpaper_SetObjectName(document.GetInfobaseConnection().Infobase(), name,
                                             &document.GetWallpaper());
  });
}

int32_t Document_GetWallpaperObjectNameA(ZWND window, char* name) {
  return CallDocument(window, [&](DocumentWindow& document) {
    return controls::Wallpaper_GetObjectName(document.GetInfobaseConnection().Infobase(),
                                             document.GetWallpaper(), name);
  });
}

const desk::Picture* Document_SetWallpaperBitmap(ZWND window, const desk::Picture* bitmap, int32_t width,
                                                 int32_t height) {
  return GetFromDocument(window, [&](DocumentWindow& document) {
    document.Repaint();
    return controls::Wallpaper_SetBitmap(bitmap, {width, height}, &document.GetWallpaper());
  });
}

const desk::Picture* Document_GetWallpaperBitmap(ZWND window) {
  return GetFromDocument(window, [](DocumentWindow& document) { return document.GetWallpaper().bitmap; });
}

// The scroll code and position go to Scroll() unchanged; the two scroll functions differ only in
// the bar they name.
void Document_HScroll(ZWND window, uint32_t code, int32_t position) {
  CallDocument(window,
               [&](DocumentWindow& document) { document.Scroll(desk::Bar::kHorizontal, code, position); });
}

void Document_VScroll(ZWND window, uint32_t code, int32_t position) {
  CallDocument(window,
               [&](DocumentWindow& document) { document.Scroll(desk::Bar::kVertical, code, position); });
}

int32_t Document_GetHOrigin(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    return static_cast<int32_t>(view.GetViewport().HorizontalOrigin());
  });
}

int32_t Document_GetVOrigin(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) {
    return static_cast<int32_t>(view.GetViewport().VerticalOrigin());
  });
}

uint32_t Document_GetTopVisibleRecord(ZWND window) {
  return GetFromDocument(window, [](DocumentViewModel& view) { return view.GetViewport().TopRecord(); });
}

uint32_t Document_GetBottomVisibleRecord(ZWND window) {
  // The last entry of the visible records is the lowest one on screen, and its index is the
  // result.
  return GetFromDocument(
      window, [](DocumentViewModel& view) { return view.GetViewport().VisibleRecords().back().index; });
}

int32_t Document_GetViewPos(ZWND window, tagDOCUMENTVIEWPOS* position) {
  // The position is written inside the callback, so it keeps its old content if the callback
  // doesn't get that far.
  return CallDocument(window, [&](DocumentViewModel& view) { *position = view.GetViewPosition(); });
}

int32_t Document_SetViewPos(ZWND window, const tagDOCUMENTVIEWPOS* position) {
  return Navigate(window, [&](DocumentViewModel& view) { view.SetViewPosition(*position); });
}

// Saves the view position together with the viewport's anchor, from which Document_RestoreView()
// finds the line again. The optional offset is split into a flag and a number, so a view without
// an offset is stored as flag 0 and offset 0.
int32_t Document_SaveView(ZWND window, tagDOCUMENTSAVEDVIEW* saved) {
  return CallDocument(window, [&](DocumentViewModel& view) {
    const Viewport::Anchor anchor = view.GetViewport().GetAnchor();
    *saved = {view.GetViewPosition(), anchor.offset.has_value(), anchor.offset.value_or(0), anchor.below};
  });
}

// Goes to the start of the saved record first, then moves to the saved line if the view began
// inside that record. If the record isn't among the visible ones after the first step, the view
// stays where that step put it.
int32_t Document_RestoreView(ZWND window, const tagDOCUMENTSAVEDVIEW* saved) {
  return Navigate(window, [&](DocumentViewModel& view) {
    tagDOCUMENTVIEWPOS recordStart = saved->position;
    // The distance is cleared in a copy, because the saved line offset and line distance place the
    // view within the record later on.
    recordStart.topDistance = 0;
    view.SetViewPosition(recordStart);
    if (!saved->startsInsideRecord) return;
    Viewport& viewport = view.GetViewport();
    // Near the end of the text, the view now starts before this record.
    for (const Viewport::Visible& record : viewport.VisibleRecords()) {
      // Compares record IDs, as the saved position names its top record by ID and not by index.
      if (view.Records().Text(record.index).id != saved->position.topRecord) continue;
      // Must come before Restore(), which receives only an offset and a distance and therefore
      // relies on the viewport already having the right top record.
      viewport.UpdateTopRecord(record.index, 0);
      viewport.Restore({saved->lineOffset, saved->lineDistance});
      // Returning here also ends the loop, so it doesn't go on over the visible records after the
      // viewport has been changed.
      return view.RememberCaretLine();
    }
  });
}

// Ignores the caller's column count and always stores one column. The change is made in a copy, so
// the caller's structure stays as it was.
void Document_SetPrintOptions(ZWND window, const tagDOCUMENTPRINTOPTIONS* options) {
  tagDOCUMENTPRINTOPTIONS oneColumn = *options;
  oneColumn.columns = 1;
  Document_SetPrintOptionsEx(window, &oneColumn);
}

void Document_SetPrintOptionsEx(ZWND window, const tagDOCUMENTPRINTOPTIONS* options) {
  tagDOCUMENTPRINTOPTIONS kept = *options;
  // Ends the font name within its array even if the host filled it completely; a name that long
  // loses its last character.
  kept.pathFontName[sizeof kept.pathFontName - 1] = 0;
  // A count outside 1 to 5 falls back to a single column instead of the nearest limit: 5 is kept,
  // but 0 and 6 both become 1.
  if (kept.columns == 0 || kept.columns > kMaxPrintColumns) kept.columns = 1;
  SetOption(window, &Options::print, kept);
}

// Leaves the caller's column count as it was, in keeping with Document_SetPrintOptions(), which
// doesn't read it. The count must be saved first, because the extended function overwrites the
// whole structure.
void Document_GetPrintOptions(ZWND window, tagDOCUMENTPRINTOPTIONS* options) {
  const uint32_t columns = options->columns;
  Document_GetPrintOptionsEx(window, options);
  options->columns = columns;
}

void Document_GetPrintOptionsEx(ZWND window, tagDOCUMENTPRINTOPTIONS* options) {
  // The assignment below replaces every member, so this one is saved and put back for the caller.
  const uint32_t unused = options->unused;
  *options = GetOption(window, &Options::print);
  options->unused = unused;
}

void Document_SetPageMargins(ZWND window, const tagPAGEMARGINS* margins) {
  // Binds by position, so the names must follow the order of the members in tagPAGEMARGINS. The
  // list passed to SetOption() depends on the same order.
  const auto& [left, top, right, bottom] = *margins;
  // Each side is limited on its own: margins of -100, 200, 300 and 400 are stored as 0, 200, 300
  // and 400.
  SetOption(window, &Options::pageMargins,
            {std::max(left, 0), std::max(top, 0), std::max(right, 0), std::max(bottom, 0)});
}

void Document_GetPageMargins(ZWND window, tagPAGEMARGINS* margins) {
  *margins = GetOption(window, &Options::pageMargins);
}
