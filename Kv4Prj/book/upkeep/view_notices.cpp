/*
 * Remembers a page's current object on construction and, on destruction, passes on the new one if
 * the pointer differs.
 */
#include "Kv4Prj/book/upkeep/view_notices.h"

#include "Kv4Prj/helpers/helpers.h"

CAutoNotifyActObjChanged::CAutoNotifyActObjChanged(IDesignPrjView* view, ProjectEngine::IPage* page)
    : m_view(view), m_page(page), m_before(PH::GetCur(page)) {}

CAutoNotifyActObjChanged::~CAutoNotifyActObjChanged() {
    ProjectEngine::IObject* now = PH::GetCur(m_page);
    if (now != m_before) CNotifyObserverHelp(m_view).ActiveObjChanged(now);
}
