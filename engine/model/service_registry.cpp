#include "engine/model/service_registry.h"

namespace engine {

ServiceRegistry& GetServices() {
  static ServiceRegistry services;
  return services;
}

}  // namespace engine
