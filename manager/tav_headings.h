/* Lists of headings for people, who read them as they are written. They are otherwise those of
   Tav_CreateChildrenIteratorA and Tav_CreateHeadingIteratorA, and find a start text by its words as well. */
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
