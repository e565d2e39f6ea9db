/* For windows that take changes back. */
#ifndef MANAGER_TAV_ROLLBACK_H
#define MANAGER_TAV_ROLLBACK_H

#include "manager/tav.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Gives up all that was changed or locked since the last save. Fails while a record or an object is open, and
   in an infobase that was never saved. */
TAV_EXPORT int32_t Tav_Rollback(tagTAV* infobase);
/* Whether the infobase here has taken in nothing that others have saved since it was last saved here. */
TAV_EXPORT int32_t Tav_IsAsSaved(tagTAV* infobase);

#ifdef __cplusplus
}
#endif

#endif
