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
/* Rises whenever this or another program has saved and the infobase here has taken that in. The first value
   of TAV_EVENT_COMMITTED is the one right after the save: with another by now, others have saved since. */
TAV_EXPORT uint32_t Tav_GetChangeVersion(tagTAV* infobase);

#ifdef __cplusplus
}
#endif

#endif
