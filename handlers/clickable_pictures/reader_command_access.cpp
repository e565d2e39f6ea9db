#include "handlers/clickable_pictures/reader_command_access.h"

namespace handlers::hgx {
namespace {

// The IDs of extension instances. The first instance stores the reader's function in `reader`, and only this
// instance resets `reader` when it ends.
enum : uintptr_t { kOwner = 1, kGuest };

KxMsgProc reader = nullptr;

}  // namespace

KxMsgProc GetReader() {
  return reader;
}

}  // namespace handlers::hgx

intptr_t KxExtensionProc(uintptr_t instance, int32_t code, uintptr_t first, uintptr_t second) {
  using namespace handlers::hgx;
  if (code == KX_START) {
    *reinterpret_cast<uintptr_t*>(first) = reader ? kGuest : kOwner;
    if (!reader) reader = reinterpret_cast<KxMsgProc>(second);
  } else if (code == KX_END) {
    if (instance == kOwner) reader = nullptr;
  } else {
    return 0;
  }
  return KX_HANDLED;
}
