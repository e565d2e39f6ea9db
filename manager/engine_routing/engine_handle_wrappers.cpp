/*
 * Links each handle to its parent and takes the function table from there, so that a page, through
 * its binder and infobase, uses the table inside the CEngine, which must therefore outlive all
 * these handles.
 */
#include "manager/engine_routing/engine_handle_wrappers.h"

#include "manager/engine_routing/engine.h"

namespace engine_routing {

CObjectHndl::CObjectHndl(CInfobaseHndl& infobase) : CHndl(infobase.srv), infobase(infobase) {}

CRecordHndl::CRecordHndl(CInfobaseHndl& infobase) : CHndl(infobase.srv), infobase(infobase) {}

CPageHndl::CPageHndl(CBinderHndl& binder) : CHndl(binder.srv), binder(binder) {}

CBinderHndl::CBinderHndl(CInfobaseHndl& infobase, SrvPageEventProc proc, void* user)
    : CHndl(infobase.srv), infobase(infobase), proc(proc), user(user) {}

CInfobaseHndl::CInfobaseHndl(CSessionHndl& session, const CEngine& engine)
    : CHndl(engine.GetEntryPoints()), session(session), engine(engine) {}

}  // namespace engine_routing
