// Printers and print jobs. The default printer is "PDF": its port is the path of the file that a job writes.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/error.h"
#include "platform/draw/dc.h"

namespace vr {

enum : uint32_t {  // DEVMODE::fields
  DM_ORIENTATION = 1, DM_PAPERSIZE = 2, DM_PAPERLENGTH = 4, DM_PAPERWIDTH = 8, DM_SCALE = 0x10, DM_COPIES = 0x100,
  DM_DEFAULTSOURCE = 0x200, DM_PRINTQUALITY = 0x400, DM_COLOR = 0x800, DM_DUPLEX = 0x1000, DM_YRESOLUTION = 0x2000,
  DM_TTOPTION = 0x4000, DM_COLLATE = 0x8000, DM_FORMNAME = 0x10000
};
enum : int16_t { DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2 };
struct DEVMODE {  // stored in reports byte for byte: toBytes, fromBytes
  std::string deviceName;           // up to 31 bytes
  uint16_t specVersion = 0x401, driverVersion = 0;
  uint32_t fields = 0;
  int16_t orientation = DMORIENT_PORTRAIT, paperSize = 0, paperLength = 0, paperWidth = 0;  // tenths of a millimetre
  int16_t scale = 100, copies = 1, defaultSource = 0, printQuality = 0, color = 0, duplex = 1, yResolution = 0,
          ttOption = 0, collate = 0;
  std::string formName;
  std::string driverExtra;          // the driver's own bytes, kept as they are
  std::string toBytes() const;
  static std::optional<DEVMODE> fromBytes(std::string_view);
};
struct PrinterInfo {
  std::string name, driver, port;
  bool isDefault = false;
};
struct PaperForm {
  int16_t id;
  std::string name;
  Size tenthsOfMillimetre;
};
std::vector<PrinterInfo> printers();
std::optional<PrinterInfo> defaultPrinter();
void setDefaultPrinter(const std::string& name);
std::vector<PaperForm> paperForms(const std::string& printer);
std::vector<std::pair<int16_t, std::string>> paperSources(const std::string& printer);
std::optional<DEVMODE> printerDefaults(const std::string& printer);
DEVMODE mergeSettings(const std::string& printer, const DEVMODE& wanted);  // what the printer can do of it
CDC printerInformation(const std::string& printer, const DEVMODE&);        // measures for the printer's page

// One job. Nothing appears under the port's name before EndDoc has succeeded.
class PrintJob {
 public:
  PrintJob(const std::string& printer, const std::string& port, const DEVMODE&);
  ~PrintJob();                       // aborts an unfinished job
  ErrorCode StartDoc(const std::string& title);
  CDC& StartPage();
  ErrorCode EndPage();
  ErrorCode EndDoc();
  void AbortDoc();

 private:
  struct State;
  std::unique_ptr<State> s_;
};

}  // namespace vr
