/*
 * Runs the printer's own dialog first, then asks for a PDF path if the port is a folder and no
 * file is chosen yet. Answers go straight into the caller's settings.
 */
#include "output/print/print_question.h"

#include "framework/print/printer.h"
#include "output/print/printer_output_target.h"
#include "platform/print/job_name.h"
#include "platform/system/file.h"
#include "platform/window/file_dialog.h"

namespace vr {
namespace {

// False for a printer that is no SpecificPrinter, or whose port has no file status.
bool writesNewFiles(const Printer& printer) {
  const auto* named = dynamic_cast<const SpecificPrinter*>(&printer);
  const auto port = named ? fileStatus(named->GetPortName()) : std::nullopt;
  return port && port->isFolder;
}

std::string proposedName(RDReportDocument& document) {
  std::string title = PrintedTitleOf(document);
  // "Orders.rpt" is cut to "Orders", while "Orders.RPT" stays whole, as case counts.
  if (constexpr std::string_view kReport = ".rpt"; title.ends_with(kReport))
    title.resize(title.size() - kReport.size());
  return FileNameOfJob(title) + ".pdf";
}

}  // namespace

bool AskHowToPrint(CWnd* parent, const Printer& printer, RDReportDocument& document,
                   PrintJobSettings& settings) {
  if (!printer.RunPrintDialog(parent, settings)) return false;
  if (!settings.outputFile.empty() || !writesNewFiles(printer)) return true;
  CFileDialog dialog(/*open=*/false, "pdf", proposedName(document), OFN_PATHMUSTEXIST | OFN_OVERWRITEPROMPT,
                     "PDF (*.pdf)|*.pdf||", parent);
  // Cancelling here leaves outputFile empty, though choices from the first dialog may remain in
  // settings.
  if (dialog.DoModal() != IDOK) return false;
  settings.outputFile = dialog.GetPathName();
  return true;
}

}  // namespace vr
