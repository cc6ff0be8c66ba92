// The designer's window: the designs of the report and of its subreports in tabs, with the preview as the
// last one. It keeps nothing of the report but handles: what a person does goes to the interfaces for design
// hosts, and what is shown follows the report's notices.
#pragma once
#include <memory>
#include <vector>

#include "client/DReport.h"
#include "designer/design_bar.h"
#include "designer/design_host.h"
#include "designer/fields/field_tree.h"
#include "designer/read_records.h"
#include "designer/report_file.h"
#include "designer/surface/inserting.h"
#include "designer/surface/surface.h"
#include "designer/tabbed_views.h"
#include "platform/window/status_bar.h"
#include "viewer/report_views.h"

bool isOfGroup(const vr::client::Section&);

class DesignWindow : public vr::CFrameWnd, public DesignHost {
 public:
  enum Id : uint16_t { kFrame = 1100, kViews, kSurface, kFields, kStatus = 1110 };

  explicit DesignWindow(std::string path = {});  // empty: a new report
  ~DesignWindow() override;
  bool beginsWithGallery = false;  // which asks what to make of the new report

  // ---- The report
  ReportFile& file() { return *file_; }
  std::unique_ptr<ReportFile> newFile(std::string path = {}) const;
  void open(std::unique_ptr<ReportFile>);  // in place of the one before
  void showTitle();                        // with a star for what is not saved
  void prepareRun();                       // asks for passwords
  void tellAlerts();                       // that a run has raised

  // ---- What is shown
  Surface* surface();  // null: the preview
  vr::client::PagePane& pages() { return preview_.pages(); }
  vr::client::Report report();   // that of the surface, or else the main one
  vr::client::DReport design();  // the same, for what its designer does
  // The selected object that has the interface H; empty if none or several have it. So a field is found when
  // its heading, which is a text, is selected with it.
  template <class H>
  H selected() {
    H found;
    Surface* const shown = surface();
    if (!shown) return found;
    for (const vr::client::ReportObject& object : shown->selection.all()) {
      const H next = object.as<H>();
      if (found && next) return {};
      if (next) found = next;
    }
    return found;
  }
  // A command has not ended, or the preview reads. Windows are served meanwhile, but the report must stay.
  bool isAtWork() const { return isRunning_ || preview_.isAtWork(); }
  void readAgain();       // after the user's options have changed
  void switchPreview();   // to the pages, and back to the design
  void refreshPreview();  // shows the pages, with records that are read anew
  void followReport();    // makes the pages anew if they are shown, and the report has changed since
  void showMainReport();
  void closeSubreport();
  // Turns to the design that the work changes, unless that is shown.
  void followChange(const std::function<void()>& work);
  void showFields(bool);
  bool showsFields() const { return IsBarVisible(fields_); }

  bool run(const std::function<void()>& work) override;
  void tell(const std::string& news) override;
  void endEditing() override;
  vr::client::Object project() const override { return file_->project(); }
  void openSubreport(const vr::client::SubreportObject&) override;
  void showContextMenu(vr::Point onScreen) override;
  bool PreTranslateMessage(const vr::Msg&) override;

 protected:
  bool OnInitDialog() override;
  intptr_t OnMessage(const vr::Msg&) override;
  void OnCancel() override;

 private:
  struct Design {
    vr::client::SubreportObject subreport;  // empty: the main report
    std::unique_ptr<Surface> surface;
    std::unique_ptr<FieldDrops> drops;
  };
  void addDesign(const vr::client::Report&, const vr::client::SubreportObject&, const std::string& title);
  void closeDesign(size_t);
  void onMainChange(const Change&);
  std::string placeShown();  // for the status bar: where the selected object stands, or the page's number
  void onTab();
  void followFieldOption();
  void onIdle();

  const vr::client::Application application_ = vr::client::Application::create();
  const std::string path_;
  bool isRunning_ = false;
  std::unique_ptr<ReportFile> file_;
  std::unique_ptr<ReadRecords> records_;
  std::vector<Design> designs_;             // in the order of their tabs
  std::unique_ptr<Changes> mainChanges_;    // of the main report
  std::unique_ptr<Changes> fieldsChanges_;  // of the report whose fields are shown
  const Surface* designed_ = nullptr;       // the design that is shown, or was before the preview
  bool optionShowsFields_ = true;           // as the user's options say
  bool showsFields_ = true;                 // beside a design

  TabbedViews views_;
  DesignBar tools_;
  FieldTree fields_{*this};
  ReportViews preview_{*this};
  std::string pageShown_;  // "page 2 of 7"
  vr::CStatusBar status_;
};
