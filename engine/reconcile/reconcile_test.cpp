// A publisher sends new editions, readers keep their notes.
#include "engine/reconcile/test_shadow.h"

namespace engine {
namespace {

using testing::ElementsAre;

using ReconcileTest = ShadowTest;

}  // namespace
}  // namespace engine
