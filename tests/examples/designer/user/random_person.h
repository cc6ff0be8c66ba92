// A person who tries any command in the designer's window, and anything in the dialogs that it opens.
// Meanwhile the report is compared with its history, a cancelled dialog with the report before it, and a
// dialog that is opened again with what was confirmed in it.
//
//   RandomPerson person(window, seed);
//   for (int i = 0; i < 50; ++i) CHECK(person.Act() == "");
//   CHECK(person.TakeAllBack() == "");
#pragma once
#include <functional>
#include <optional>

#include "designer/commands.h"
#include "dialog_hand.h"
#include "watched_report.h"

namespace vr {

class RandomPerson {
 public:
  RandomPerson(DesignWindow&, DialogHand&, bool tells);

  std::string Act();  // what was done and what is wrong with it, or an empty text
  std::string TakeAllBack();

 private:
  struct DialogKind {
    bool isOnlyLookedAt = false;   // never confirmed
    bool isShownAgain = false;     // shows what was confirmed in it
    bool isBesideHistory = false;  // cannot be undone
    bool isOfText = false;         // that is being edited
  };
  struct Choice {
    uint16_t id;
    DialogKind dialog;
  };
  static std::vector<Choice> commands();

  client::ReportObject clicked(const client::ReportObject&);
  void selectObjects();
  void select(std::vector<client::ReportObject>);
  std::string writeText();
  void dropField();
  std::string useField();
  std::string onSelected(const Choice&);
  std::string useMenu(Context);
  std::string run(const Choice&);
  std::string useDialog(const std::function<void()>& open, DialogKind);
  void listen();
  std::string failures();
  void use(CDialog&);
  void useFormulaEditor(CDialog&);
  void tell(const std::string&) const;

  DesignWindow& window_;
  DialogHand& hand_;
  const bool tells_;
  const std::vector<Choice> commands_ = commands();
  WatchedReport report_;

  std::string done_;  // the commands and dialogs of this act
  int open_ = 0;      // dialogs above each other
  int dialogs_ = 0;   // that have opened so far
  bool mayConfirm_ = true, confirmed_ = false, hasTouched_ = false;
  int answers_ = 0;                // that wait for questions
  bool wasAsked_ = false;          // since it listens
  std::optional<ShownPage> page_;  // of the outermost dialog, when it was confirmed
};

}  // namespace vr
