// Functions of higher layers that the infobase model needs. Each component registers its service once, before
// the first infobase is opened. Until then, the pointer to the service is null, and infobases work without
// it.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "common/progress_callbacks.h"
#include "common/tavid.h"
#include "engine/engine_interface.h"
#include "engine/storage/encoding/tumbler.h"
#include "engine/storage/record_sets/record_set.h"

namespace engine {

class CInfobase;

// Updates the index in the infobase with the records that have changed.
class IndexService {
 public:
  virtual ~IndexService() = default;
  virtual void UpdateIndex(CInfobase& infobase, common::CompletionProc progress, void* user) = 0;
};

// The query that determines which records a user can see.
class SecurityQuery {
 public:
  virtual ~SecurityQuery() = default;
  virtual std::shared_ptr<const storage::CBasicSet> Evaluate() = 0;
};

class QueryService {
 public:
  virtual ~QueryService() = default;
  // Returns null if the text is not a valid query, or if the query can't determine which records are visible,
  // for example because it ranks its results. `text` must not be empty.
  virtual std::unique_ptr<SecurityQuery> ParseSecurityQuery(CInfobase& infobase, const std::string& text) = 0;
};

// A client's open query and the pages that show its results. Binders register with `CInfobase::AddBinder` to
// be notified when records change. All functions are called while holding the server lock.
class Binder {
 public:
  virtual ~Binder() = default;
  // `page` is the page in which the client has made the change, or null if it wasn't made in a page.
  // `predecessor` is the record after which the client has inserted the new one. `isRestored` is true if a
  // deleted record was restored at its old position.
  virtual void AddRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level,
                         const STAVID& predecessor, bool isRestored) = 0;
  // Called before a record is deleted.
  virtual void RemoveRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& level) = 0;
  // Called before and after an existing record is stored.
  virtual void PreUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                               const STAVID& newLevel) = 0;
  virtual void PostUpdateRecord(tagSRVPAGE* page, const storage::CTumbler& position, const STAVID& oldLevel,
                                const STAVID& newLevel) = 0;
  virtual void OnHeadingsChanged() = 0;  // called after a heading was deleted
  // Called when any number of records may have changed. `progress` is used in the same way as during a query,
  // so the client can cancel.
  virtual void Refresh(TavQueryProc progress, void* user) = 0;
  virtual void OnInfobaseSaved() = 0;  // the locks on records have been released
};

// Provides access to pages. A page is a view of the results of a query, such as a hit list.
class PageService {
 public:
  virtual ~PageService() = default;
  virtual CInfobase& GetInfobase(tagSRVPAGE& page) = 0;
  virtual const storage::CBasicSet& GetVisibleRecords(tagSRVPAGE& page) = 0;  // the records in the page
  // Returns the index at which the page will show a new record that was inserted after `predecessor`.
  virtual uint32_t GetIndexOfNewRecord(tagSRVPAGE& page, const storage::CTumbler& position,
                                       const STAVID& predecessor) = 0;
};

// Assigns the IDs and positions of records in the template to the corresponding records of a new infobase.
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

struct ServiceRegistry {
  IndexService* index = nullptr;
  QueryService* queries = nullptr;
  PageService* pages = nullptr;
  EditionService* editions = nullptr;
  MaintenanceService* maintenance = nullptr;
};
ServiceRegistry& GetServiceRegistry();

}  // namespace engine
