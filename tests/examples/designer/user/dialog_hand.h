// A hand that changes the controls of any dialog at random, and eyes that compare what it shows.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "examples/designer/surface/random_hand.h"

namespace vr {

class DialogHand : public RandomHand {
 public:
  using RandomHand::RandomHand;
  void ChangeSomething(CDialog&);

 private:
  void drive(CDialog& page, CWnd& control);
};

// What a page shows: the state of each control that the user can change, by its id.
struct ShownPage {
  struct Row {
    uint16_t page, control;
    std::string text;
  };
  uint16_t page = 0;  // its template's id; 0: none
  std::map<std::string, std::string> controls;
  std::vector<Row> chosen;  // in all lists and tabs of the dialog, which may say what the page is about
};
ShownPage PageShownBy(const CDialog&);                                   // of a sheet its page
bool OpenPage(CDialog&, const ShownPage&);                               // and chooses the same rows again
std::string Differences(const ShownPage& before, const ShownPage& now);  // "1010: '2' became '3', "

}  // namespace vr
