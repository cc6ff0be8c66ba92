// Listeners that show how far reading, formatting, printing and exporting are. Without a place to show it in,
// they show nothing.
#pragma once
#include <string>

#include "framework/base/progress_listener.h"

namespace vr {

class CStatusBar;

class StatusProgressListener : public DSReadProgressListener {
 public:
  explicit StatusProgressListener(bool withReportName) : withReportName_(withReportName) {}
  void OnGeneratingPage(uint32_t page) override;
  void OnFormattingPage(uint32_t page) override;

  CStatusBar* statusBar = nullptr;
  std::string reportName, secondPrefix;  // The second prefix stands before all, the report's name too.
  bool suppressed = false;

 private:
  void show(uint32_t textId, uint32_t page) const;
  bool withReportName_;
};

// The texts of the dialogs that stand during printing and exporting.
class ProgressDialog {
 public:
  enum class Line { Status, Copy, Current, Total, Percent };
  virtual void SetLine(Line, const std::string&) = 0;

 protected:
  ~ProgressDialog() = default;
};

class PrintProgressListener : public DSReadProgressListener {
 public:
  explicit PrintProgressListener(ProgressDialog* dialog) : dialog_(dialog) {}
  void OnGeneratingPage(uint32_t page) override;
  void OnFormattingPage(uint32_t page) override;
  void OnPrintingPage(uint32_t page) override;
  void OnPrintingCopy(uint32_t toGo) override;

 private:
  void show(ProgressDialog::Line, uint32_t textId, uint32_t number) const;
  ProgressDialog* dialog_;
};

class ExportProgressListener : public DSReadProgressListener {
 public:
  explicit ExportProgressListener(ProgressDialog* dialog) : dialog_(dialog) {}
  void OnRecordTotal(uint32_t total) override { ShowTotal(total); }
  void OnRecordCount(uint32_t read) override { ShowCurrent(read); }
  void OnRecordProgress(uint32_t read, uint32_t total) override;
  void ShowCurrent(uint32_t value) const { show(ProgressDialog::Line::Current, value); }
  void ShowTotal(uint32_t value) const { show(ProgressDialog::Line::Total, value); }
  void ShowPercent(uint16_t value) const { show(ProgressDialog::Line::Percent, value); }

 private:
  void show(ProgressDialog::Line, uint32_t) const;
  ProgressDialog* dialog_;
};

bool askToUseDataReadSoFar();  // Asked before printing, after a read that was stopped.

}  // namespace vr
