// A person at the designer's window, as scripts play one.
#pragma once
#include <cstdlib>
#include <functional>
#include <string>

#include "designer/design_window.h"
#include "dialogs/print.h"
#include "dialogs/report-gallery.h"
#include "output/print/pdf_pages.h"
#include "platform/window/application.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"
#include "platform/window/picture.h"
#include "platform/window/script_steps.h"
#include "platform/window/standard_dialogs.h"
#include "support/dialog_look.h"
#include "support/folder.h"

namespace vr {

inline DialogScript steps() {
  return DialogScript(DesignWindow::kFrame);
}
inline std::function<bool(CDialog&)> doing(std::function<void()> work) {
  return [work](CDialog&) {
    work();
    return true;
  };
}
inline bool closeWindow(CDialog& d) {
  d.SendMessage(WM_CLOSE);
  return true;
}

inline std::function<bool(CDialog&)> setTitle(DesignWindow& window, const char* title) {
  return doing([&window, title] { window.report().setReportTitle(title); });
}

// The main report, with nothing selected.
inline Bitmap designOf(DesignWindow& window) {
  window.showMainReport();
  Surface& surface = *window.surface();
  surface.giveUp();
  surface.endEditing();
  surface.selection.set({});
  surface.Invalidate();
  PumpMessages();
  return pictureOf(surface);
}

// The person does nothing but these steps, of which the last one closes the window.
inline void sit(DesignWindow& window, DialogScript steps) {
  steps.queue();
  window.DoModal();
  CHECK(DialogScript::failures() == "");
}
// Closes it as it is.
inline std::function<bool(CDialog&)> leave() {
  return [](CDialog& d) {
    DialogScript::answer("Save the changes", IDNO);
    return closeWindow(d);
  };
}

inline std::function<bool(CDialog&)> chooseFile(std::string command, std::string path) {
  return [=](CDialog& d) {
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
    return chooseInMenu(command)(d);
  };
}

// A new report from that of a file.
inline std::function<bool(CDialog&)> startFrom(std::string path) {
  return [=](CDialog& d) {
    DialogScript(reportGallery::kTemplate).check(reportGallery::kExisting).press(IDOK).queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, path).press(IDOK).queue();
    return chooseInMenu("File|New")(d);
  };
}
inline std::function<bool(CDialog&)> printAll(std::string pdf) {
  return [=](CDialog& d) {
    DialogScript(printDialog::kTemplate).press(IDOK).queue();
    DialogScript(kFileDialog).setText(CFileDialog::kName, pdf).press(IDOK).queue();
    return chooseInMenu("File|Print...")(d);
  };
}
// What the designer prints lies in this user's folder.
struct OwnHome {
  explicit OwnHome(std::string folder) : folder(std::move(folder)) {
    setenv("HOME", this->folder.c_str(), 1);
  }
  ~OwnHome() { setenv("HOME", before.c_str(), 1); }
  std::string printed(const std::string& title) const { return folder + "/" + title + ".pdf"; }
  const std::string folder, before = getenv("HOME");
};

}  // namespace vr
