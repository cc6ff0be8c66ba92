// What all dialogs, pages and sheets of the framework have in common (docs/dialogs.md).
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/window/data_exchange.h"
#include "platform/window/window.h"

namespace vr {

inline constexpr uint16_t ID_HELP = 57670;

// The parts of DialogBase that are the same for all its base classes.
namespace dialog_base {
CWnd& control(const CDialog&, uint16_t id);  // throws CResourceException when it is missing
bool isChecked(CWnd& button);
void setChecked(CWnd& button, bool checked);
int selectedRow(CWnd& list);
bool mayChangeValues(const Msg&);  // a notification that tells of something that the user did
void disableHelp(CDialog&);        // There are no help files.
// Objects for the buttons whose text names a picture, unless the dialog has given them objects of its own.
std::vector<std::unique_ptr<CWnd>> makePictureButtons(CDialog&);
}  // namespace dialog_base

// `Dialog` is CDialog or a class derived from it.
template <class Dialog>
class DialogBase : public Dialog {
 public:
  using Dialog::Dialog;

  bool UpdateData(bool save = true) override {
    if (save) return Dialog::UpdateData(true);
    return withControlsUpdated([this] { return Dialog::UpdateData(false); });
  }

  intptr_t WindowProc(const Msg& m) override {
    if (m.id == WM_INITDIALOG || m.id == WM_DESTROY) {
      open_ = m.id == WM_INITDIALOG;
      working_ = false;
    }
    if (m.id != WM_INITDIALOG && !dialog_base::mayChangeValues(m)) return Dialog::WindowProc(m);
    return withControlsUpdated([&] { return Dialog::WindowProc(m); });
  }

 protected:
  // Says what is enabled and shown, from the present values of the controls. It is called after the dialog
  // was initialised or filled, and after each notification. What it changes does not call it again.
  virtual void UpdateControls() {}

  bool OnInitDialog() override {
    pictureButtons_ = dialog_base::makePictureButtons(*this);
    bool focusFree = Dialog::OnInitDialog();
    dialog_base::disableHelp(*this);
    return focusFree;
  }

  // ---- Controls by their ids. All throw CResourceException for one that the dialog lacks.
  CWnd& control(uint16_t id) const { return dialog_base::control(*this, id); }
  template <class Control>
  Control& control(uint16_t id) const {  // std::bad_cast: it is of another class
    return dynamic_cast<Control&>(control(id));
  }
  std::string text(uint16_t id) const { return control(id).GetWindowText(); }
  void setText(uint16_t id, std::string_view text) { control(id).SetWindowText(text); }
  bool isChecked(uint16_t id) const { return dialog_base::isChecked(control(id)); }
  void setChecked(uint16_t id, bool checked) { dialog_base::setChecked(control(id), checked); }
  int selectedRow(uint16_t id) const { return dialog_base::selectedRow(control(id)); }  // -1: none
  // The value that is chosen now in a list that DDX_Choice has filled from the table.
  template <class Value, size_t count>
  std::optional<Value> chosen(uint16_t id, const ChoiceOf<Value> (&table)[count]) const {
    size_t number = size_t(chosenNumber(control(id)));
    return number < count ? std::optional(table[number].value) : std::nullopt;
  }

  void enable(uint16_t id, bool on) { control(id).EnableWindow(on); }
  void enable(std::initializer_list<uint16_t> ids, bool on) {
    for (uint16_t id : ids) enable(id, on);
  }
  void show(uint16_t id, bool on) { control(id).ShowWindow(on ? SW_SHOWNA : SW_HIDE); }
  void show(std::initializer_list<uint16_t> ids, bool on) {
    for (uint16_t id : ids) show(id, on);
  }

 private:
  // Work within other work leaves the update to that. The dialog's object may be gone after its work.
  template <class Work>
  auto withControlsUpdated(Work&& work) {
    if (!open_ || working_) return work();
    struct Working {
      DialogBase* dialog;
      HWND window;
      bool dialogLives() const { return windowFrom(window); }
      ~Working() {
        if (dialogLives()) dialog->working_ = false;
      }
    } working{this, this->handle()};
    working_ = true;
    auto answer = work();
    if (working.dialogLives() && open_) UpdateControls();
    return answer;
  }

  bool open_ = false, working_ = false;
  std::vector<std::unique_ptr<CWnd>> pictureButtons_;
};

}  // namespace vr
