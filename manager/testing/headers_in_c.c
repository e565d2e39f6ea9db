/* Checks that the interfaces can be used in C. */
#include "engine/engine_interface.h"
#include "manager/tav.h"

int InterfacesAreC(void);
int InterfacesAreC(void) {
  tagTAVCHARA format;
  TAV_INIT(format);
  SrvTable table = {0};
  return table.Srv_Commit == 0 && format.size == sizeof format;
}
