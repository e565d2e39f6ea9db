/* Functions for windows that can undo changes. */
#ifndef MANAGER_TAV_ROLLBACK_H
#define MANAGER_TAV_ROLLBACK_H

#include "manager/tav.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Discards all changes and locks since the last save. Fails if a record or an object is open, or if the
   infobase has never been saved. */
TAV_EXPORT int32_t Tav_Rollback(tagTAV* infobase);
/* Returns nonzero if no changes by others have been loaded since the infobase was last saved through this
   handle. */
TAV_EXPORT int32_t Tav_IsAsSaved(tagTAV* infobase);

#ifdef __cplusplus
}
#endif

#endif
