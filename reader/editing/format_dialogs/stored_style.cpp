/*
 * Selects the library function that fits the kind of style, for reading and for writing. Both
 * directions use the same tests, so a style is written back through the counterpart of the
 * function that read it.
 */
#include "reader/editing/format_dialogs/stored_style.h"

namespace reader {

// Character and link styles fill only `character`; `paragraph` and `next` keep the values that the
// caller put there.
int32_t ReadStyle(tagTAV* infobase, const tagTAVID& id, StyleKind kind, StoredStyle* style) {
  if (!HasParagraphFormat(kind))
    return (kind == kLinkStyleKind ? Tav_ReadLinkStyleA : Tav_ReadCharStyleA)(infobase, &id,
                                                                              &style->character);
  return (kind == kLevelKind ? Tav_ReadLevelA : Tav_ReadParaStyleA)(infobase, &id, &style->next,
                                                                    &style->paragraph, &style->character);
}

int32_t WriteStyle(tagTAV* infobase, const tagTAVID& id, StyleKind kind, const StoredStyle& style) {
  if (!HasParagraphFormat(kind))
    return (kind == kLinkStyleKind ? Tav_WriteLinkStyleA : Tav_WriteCharStyleA)(infobase, &id,
                                                                                &style.character);
  return (kind == kLevelKind ? Tav_WriteLevelA : Tav_WriteParaStyleA)(infobase, &id, &style.next,
                                                                      &style.paragraph, &style.character);
}

}  // namespace reader
