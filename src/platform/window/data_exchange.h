// How values travel between a dialog's controls and its members.
//
//   void MyDialog::DoDataExchange(CDataExchange& x) {
//     DDX_Text(x, kName, name_);
//     DDX_Check(x, kEnabled, enabled_);
//   }
#pragma once
#include <string>

#include "platform/window/window.h"

namespace vr {

struct CDataExchange {
  CDialog& dialog;
  bool save;                   // from the controls to the members; else the other way
  CWnd& control(uint16_t id);  // the one that is exchanged now; throws CResourceException when it is missing
  // After the user was told: the control gets the focus, and UpdateData answers false.
  [[noreturn]] void Fail();
  HWND last = 0;
};

void DDX_Text(CDataExchange&, uint16_t id, std::string&);
void DDX_Check(CDataExchange&, uint16_t id, int& state);
void DDX_Radio(CDataExchange&, uint16_t firstOfGroup, int& chosen);  // -1: none
void DDX_LBIndex(CDataExchange&, uint16_t id, int& row);
void DDX_CBIndex(CDataExchange&, uint16_t id, int& row);

}  // namespace vr
