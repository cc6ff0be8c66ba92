// The report of the window, and the file that it is kept in.
#pragma once
#include <string>

#include "client/Application.h"
#include "client/own_file.h"
#include "platform/window/window.h"

class ReportFile {
 public:
  // What cannot be opened throws a Failure.
  explicit ReportFile(const vr::client::Application&, std::string path = {});  // empty: a new report

  const vr::client::Report& report() const { return report_; }
  const std::string& path() const { return path_; }  // empty until it is saved
  // Whether the report is kept in that file. A second report opened from it could not be saved there.
  bool uses(const std::string& path) const;
  std::string title() const;
  vr::client::Object project() const;  // see DesignHost::project
  bool isChanged() const;
  bool isUntouched() const { return path_.empty() && !isChanged(); }

  // The next three answer false when the user has cancelled, and throw a Failure when the file cannot be
  // written.
  bool save(vr::CWnd& window);
  bool saveAs(vr::CWnd& window);
  bool mayClose(vr::CWnd& window);  // asks whether to save what has changed

 private:
  void write(const std::string& path, vr::VRReportFileFormat, vr::client::OthersChanges);
  vr::client::Report report_;
  std::string path_;
  vr::VRReportFileFormat format_ = vr::vr80FileFormat;  // in which it was saved last
};
