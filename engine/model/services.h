// What the infobase model needs of the rooms above it. Each of them registers itself once, before the first
// infobase is opened; until then its pointer is null and an infobase does without.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "common/progress.h"
#include "common/tavid.h"
#include "engine/srv.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/sets/record_set.h"

namespace engine {

class CInfobase;

// Brings the stored index up to date with the records that wait for it.
class IndexService {
 public:
  virtual ~IndexService() = default;
  virtual void UpdateIndex(CInfobase& infobase, common::CompletionProc progress, void* user) = 0;
};

// The query that says which records a user may see.
class SecurityQuery {
 public:
  virtual ~SecurityQuery() = default;
  virtual std::shared_ptr<const storage::CBasicSet> Evaluate() = 0;
};

class QueryService {
 public:
  virtual ~QueryService() = default;
  // Null when the text is no query, or one without a result. `text` is not empty.
  virtual std::unique_ptr<SecurityQuery> ParseSecurityQuery(CInfobase& infobase, const std::string& text) = 0;
};

// The pages of a client's query. Registered with CInfobase::AddBinder, so that it learns what happens to
// records. Everything runs under the server lock.
class Binder {
 public:
  virtual ~Binder() = default;
  // `page` is where the client made the change, or null; `after` the record behind which he put the new one.
  // `isBack`: it was deleted, and stands where it stood.
  virtual void AddRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level,
                         const STAVID& predecessor, bool isRestored) = 0;
  virtual void RemoveRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level) = 0;
  // Around storing a record that was there before.
  virtual void PreUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                               const STAVID& newLevel) = 0;
  virtual void PostUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                                const STAVID& newLevel) = 0;
  // Anything may have changed. The client may be asked whether to go on, as by a query.
  virtual void Refresh(TavQueryProc progress, void* user) = 0;
  virtual void OnSaved() = 0;  // the locks on its records are gone
};

// What a page handle stands for.
class PageService {
 public:
  virtual ~PageService() = default;
  virtual CInfobase& GetInfobase(tagSRVPAGE& page) = 0;
  virtual const storage::CBasicSet& GetView(tagSRVPAGE& page) = 0;  // the records that it shows
  // The index that a new record gets there, which was put behind this one.
  virtual uint32_t GetIndexOfNewRecord(tagSRVPAGE& page, const storage::CTumbler& position,
                                       const STAVID& predecessor) = 0;
};

// Gives the records of a new infobase the IDs and places of those in its template that they continue.
class EditionService {
 public:
  virtual ~EditionService() = default;
  virtual void ContinueFromTemplate(CInfobase& infobase, common::CompletionProc progress, void* user) = 0;
};

class MaintenanceService {
 public:
  virtual ~MaintenanceService() = default;
  virtual void Optimize(CInfobase& infobase, const std::string& path, const tagTAVOPTIMIZEOPTIONSA* options,
                        TavProgressProc progress, void* user) = 0;
};

struct Services {
  IndexService* index = nullptr;
  QueryService* queries = nullptr;
  PageService* pages = nullptr;
  EditionService* editions = nullptr;
  MaintenanceService* maintenance = nullptr;
};
Services& GetServices();

}  // namespace engine
