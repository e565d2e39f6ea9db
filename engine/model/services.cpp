#include "engine/model/services.h"

namespace engine {

Services& GetServices() {
  static Services services;
  return services;
}

}  // namespace engine
