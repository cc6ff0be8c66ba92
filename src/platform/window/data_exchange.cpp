#include "platform/window/data_exchange.h"

#include "platform/window/controls.h"

namespace vr {

CWnd& CDataExchange::control(uint16_t id) {
  CWnd* c = dialog.GetDlgItem(id);
  if (!c)
    throw CResourceException("dialog " + std::to_string(dialog.templateId()) + " has no control " +
                             std::to_string(id));
  last = c->handle();
  return *c;
}
void CDataExchange::Fail() {
  if (CWnd* c = windowFrom(last)) {
    c->SetFocus();
    c->SendMessage(EM_SETSEL, 0, -1);
  }
  throw CUserException();
}

bool CDialog::UpdateData(bool save) {
  if (!*this) return false;
  CDataExchange x{*this, save};
  try {
    DoDataExchange(x);
    return true;
  } catch (const CUserException&) {
    return false;
  }
}

void DDX_Text(CDataExchange& x, uint16_t id, std::string& value) {
  CWnd& c = x.control(id);
  if (x.save)
    value = c.GetWindowText();
  else if (c.GetWindowText() != value)  // which would count as a change
    c.SetWindowText(value);
}

static void exchange(CDataExchange& x, uint16_t id, int& value, uint32_t get, uint32_t set) {
  CWnd& c = x.control(id);
  if (x.save)
    value = int(c.SendMessage(get));
  else
    c.SendMessage(set, uintptr_t(value));
}
void DDX_Check(CDataExchange& x, uint16_t id, int& state) {
  exchange(x, id, state, BM_GETCHECK, BM_SETCHECK);
}
void DDX_LBIndex(CDataExchange& x, uint16_t id, int& row) {
  exchange(x, id, row, LB_GETCURSEL, LB_SETCURSEL);
}
void DDX_CBIndex(CDataExchange& x, uint16_t id, int& row) {
  exchange(x, id, row, CB_GETCURSEL, CB_SETCURSEL);
}

void DDX_Radio(CDataExchange& x, uint16_t first, int& chosen) {
  CWnd* start = &x.control(first);
  if (x.save) chosen = -1;
  int n = -1;
  for (CWnd* c : x.dialog.children()) {
    if (c == start) n = 0;
    if (n < 0) continue;
    if (c != start && c->GetStyle() & WS_GROUP) break;
    if ((c->GetStyle() & BS_TYPEMASK) != BS_AUTORADIOBUTTON || c->GetClassName() != "BUTTON") continue;
    if (x.save && c->SendMessage(BM_GETCHECK)) chosen = n;
    if (!x.save) c->SendMessage(BM_SETCHECK, n == chosen);
    ++n;
  }
}

}  // namespace vr
