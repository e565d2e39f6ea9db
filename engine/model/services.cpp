/*
 * Keeps a single registry object, built at the first call.
 */
#include "engine/model/services.h"

namespace engine {

ServiceRegistry& GetServices() {
  static ServiceRegistry services;
  return services;
}

}  // namespace engine
