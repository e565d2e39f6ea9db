/* Lists of headings for display. They contain the headings as they are written in the text. Otherwise, they
   are the same as the lists from Tav_CreateChildrenIteratorA and Tav_CreateHeadingIteratorA. Tav_FindA
   accepts a heading in the written form, or only its words. */
#ifndef MANAGER_TAV_HEADINGS_H
#define MANAGER_TAV_HEADINGS_H

#include "manager/tav.h"

#ifdef __cplusplus
extern "C" {
#endif

TAV_EXPORT int32_t Tav_CreateWrittenChildrenIteratorA(tagTAV* infobase, const char* path,
                                                      tagTAVITERATOR** iterator);
TAV_EXPORT int32_t Tav_CreateWrittenHeadingIteratorA(tagTAV* infobase, const char* level, const char* mask,
                                                     tagTAVITERATOR** iterator);

#ifdef __cplusplus
}
#endif

#endif
