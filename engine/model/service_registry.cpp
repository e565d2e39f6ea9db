/*
 * Holds the one registry that all callers share, created on first use.
 */
#include "engine/model/service_registry.h"

namespace engine {

ServiceRegistry& GetServiceRegistry() {
  static ServiceRegistry services;
  return services;
}

}  // namespace engine
