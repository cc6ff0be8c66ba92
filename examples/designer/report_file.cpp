/*
 * Opens a report or makes a new one, and writes it to a path and in a format that the next save
 * uses again. Closing a changed report can lead to save, which turns to saveAs when there is no
 * path yet or the user will not overwrite another's changes. Both end in write, the only place
 * that sets path and format after construction.
 */
#include "designer/report_file.h"

#include <filesystem>

#include "client/ProjectFolder.h"
#include "platform/print/job_name.h"
#include "platform/storage/storage.h"
#include "platform/window/file_dialog.h"
#include "platform/window/message_box.h"

using namespace vr;

static std::string nameOf(const std::string& path) {
  return std::filesystem::path(path).filename();
}

ReportFile::ReportFile(const client::Application& application, std::string path)
    : report_(path.empty() ? application.NewReport() : application.OpenReport(path)),
      path_(path.empty() ? path : std::filesystem::absolute(path).string()) {
}  // The whole path, so that "Save As" begins in the report's folder.

// Compares the files themselves, so two spellings of one path count as the same. A new report's
// empty path names no file.
bool ReportFile::uses(const std::string& path) const {
  std::error_code isMissing;  // then the answer is false
  return std::filesystem::equivalent(path, path_, isMissing);
}

std::string ReportFile::title() const {
  return path_.empty() ? "Untitled" : nameOf(path_);
}

// The project's forms lie beside the report.
client::Object ReportFile::project() const {
  const std::filesystem::path folder =
      path_.empty() ? std::filesystem::current_path() : std::filesystem::absolute(path_).parent_path();
  return client::ProjectFolder::create().Open(folder);
}

static ComPtr<IPersistStreamInit> persistenceOf(const client::Report& report) {
  return ComPtr<IUnknown>(report.get()).as<IPersistStreamInit>();
}

// S_FALSE, the answer for an unchanged report, is a success code too, so the test is for S_OK
// itself.
bool ReportFile::isChanged() const {
  return persistenceOf(report_)->IsDirty() == S_OK;
}

void ReportFile::write(const std::string& path, VRReportFileFormat format, client::OthersChanges changes) {
  try {
    client::SaveToOwnFile(report_, path, format, changes);
  } catch (const client::Failure& failure) {
    // The report is busy. A file that may not be written has another status.
    if (failure.status == E_ACCESSDENIED)
      throw client::Failure(failure.status,
                            nameOf(path) + " can be saved when its preview or its print is finished.");
    throw;
  }
  // Reached only after a successful save: a failure leaves the old path and format for the next
  // one.
  path_ = path;
  format_ = format;
}

bool ReportFile::save(CWnd& window) {
  if (path_.empty()) return saveAs(window);
  try {
    write(path_, format_, client::OthersChanges::Keep);
    return true;
  } catch (const client::Failure& failure) {
    // Only this status leads to the question below; other failures go to the caller.
    if (failure.status != STG_E_NOTCURRENT) throw;
  }
  switch (MessageBox(&window,
                     title() + " has been changed by someone else meanwhile. Overwrite it?\n\n"
                               "Choose No to save your report under another name.",
                     "Designer", MB_YESNOCANCEL | MB_ICONEXCLAMATION | MB_DEFBUTTON2)) {
    case IDYES: write(path_, format_, client::OthersChanges::Overwrite); return true;
    case IDNO: return saveAs(window);
    default: return false;
  }
}

bool ReportFile::saveAs(CWnd& window) {
  // Filters are counted from 1, so 2 is the second in the dialog's list.
  constexpr int kOlderFormat = 2;
  const std::string given = report_.ReportTitle();
  // Used only without a path: a new report that has no title is proposed as "Untitled.rpt".
  const std::string proposed = (given.empty() ? title() : FileNameOfJob(given)) + ".rpt";
  CFileDialog dialog(false, "rpt", path_.empty() ? proposed : path_, OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT,
                     "Vantrel Reports (*.rpt)|*.rpt|Vantrel Reports of version 7 (*.rpt)|*.rpt||", &window);
  if (format_ == vr70FileFormat) dialog.filterIndex = kOlderFormat;
  if (dialog.DoModal() != IDOK) return false;
  // The dialog has already asked about an existing file, so write need not stop for it.
  write(dialog.GetPathName(), dialog.filterIndex == kOlderFormat ? vr70FileFormat : vr80FileFormat,
        client::OthersChanges::Overwrite);
  return true;
}

bool ReportFile::mayClose(CWnd& window) {
  if (!isChanged()) return true;
  switch (MessageBox(&window, "Save the changes to " + title() + "?", "Designer",
                     MB_YESNOCANCEL | MB_ICONQUESTION)) {
    case IDYES: return save(window);
    case IDNO: return true;
    default: return false;
  }
}
