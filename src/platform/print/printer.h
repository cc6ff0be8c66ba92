// Printers and print jobs. The default printer is "PDF": its port is the file that a job writes, or the
// folder that takes a new one.
#pragma once
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/error.h"
#include "platform/draw/dc.h"

namespace vr {

enum : uint32_t {  // DEVMODE::fields
  DM_ORIENTATION = 1,
  DM_PAPERSIZE = 2,
  DM_PAPERLENGTH = 4,
  DM_PAPERWIDTH = 8,
  DM_SCALE = 0x10,
  DM_COPIES = 0x100,
  DM_DEFAULTSOURCE = 0x200,
  DM_PRINTQUALITY = 0x400,
  DM_COLOR = 0x800,
  DM_DUPLEX = 0x1000,
  DM_YRESOLUTION = 0x2000,
  DM_TTOPTION = 0x4000,
  DM_COLLATE = 0x8000,
  DM_FORMNAME = 0x10000,
  DM_ICMMETHOD = 0x800000,
  DM_ICMINTENT = 0x1000000,
  DM_MEDIATYPE = 0x2000000,
  DM_DITHERTYPE = 0x4000000
};
enum : int16_t { DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2 };
enum : int16_t { DMPAPER_LETTER = 1, DMPAPER_A4 = 9, DMPAPER_USER = 256 };  // paperForms() has them all
enum : int16_t { DMBIN_AUTO = 7, DMBIN_USER = 256 };                        // from 256 on: the printer's own
enum : int16_t { DMCOLOR_MONOCHROME = 1, DMCOLOR_COLOR = 2 };
enum : int16_t { DMDUP_SIMPLEX = 1, DMDUP_VERTICAL = 2, DMDUP_HORIZONTAL = 3 };
struct DEVMODE {           // stored in reports byte for byte: toBytes, fromBytes
  std::string deviceName;  // up to 31 bytes
  uint16_t specVersion = 0x401, driverVersion = 0;
  uint16_t size = 148;  // The size of the stored form without driverExtra.
  uint32_t fields = 0;
  int16_t orientation = DMORIENT_PORTRAIT, paperSize = 0, paperLength = 0,
          paperWidth = 0;  // tenths of a millimetre
  int16_t scale = 100, copies = 1, defaultSource = 0, printQuality = 0, color = 0, duplex = 1,
          yResolution = 0, ttOption = 0, collate = 0;
  std::string formName;
  uint16_t logPixels = 0;  // this and the next five describe displays
  uint32_t bitsPerPel = 0, pelsWidth = 0, pelsHeight = 0, displayFlags = 0, displayFrequency = 0;
  uint32_t icmMethod = 0, icmIntent = 0, mediaType = 0, ditherType = 0;
  std::string reserved;     // what follows up to size, kept as it is
  std::string driverExtra;  // the driver's own bytes, kept as they are
  std::string toBytes() const;
  static std::optional<DEVMODE> fromBytes(std::string_view);
  void take(const DEVMODE& other);  // Takes the fields that the other says it has, with their bits.
  bool operator==(const DEVMODE&) const = default;
};
struct DevModeField {
  uint32_t bit;
  int16_t DEVMODE::*value;
};
inline constexpr std::array<DevModeField, 13> devModeFields = {{
    // in the order in which they are stored
    {DM_ORIENTATION, &DEVMODE::orientation},
    {DM_PAPERSIZE, &DEVMODE::paperSize},
    {DM_PAPERLENGTH, &DEVMODE::paperLength},
    {DM_PAPERWIDTH, &DEVMODE::paperWidth},
    {DM_SCALE, &DEVMODE::scale},
    {DM_COPIES, &DEVMODE::copies},
    {DM_DEFAULTSOURCE, &DEVMODE::defaultSource},
    {DM_PRINTQUALITY, &DEVMODE::printQuality},
    {DM_COLOR, &DEVMODE::color},
    {DM_DUPLEX, &DEVMODE::duplex},
    {DM_YRESOLUTION, &DEVMODE::yResolution},
    {DM_TTOPTION, &DEVMODE::ttOption},
    {DM_COLLATE, &DEVMODE::collate},
}};
struct DEVNAMES {  // a printer's names as dialogs and old reports carry them
  std::string driver, device, port;
  bool isDefault = false;
  std::string toBytes() const;
  static std::optional<DEVNAMES> fromBytes(std::string_view);
  bool operator==(const DEVNAMES&) const = default;
};
struct PrinterInfo {
  std::string name, driver, port;
  bool isDefault = false;
};
struct PaperForm {
  int16_t id;
  std::string name;
  Size tenthsOfMillimetre;
  Size twips;  // exact for forms in inches
};
std::vector<PrinterInfo> printers();
std::optional<PrinterInfo> defaultPrinter();
void setDefaultPrinter(const std::string& name);
const std::vector<PaperForm>& paperForms();  // what any printer knows, by id
std::vector<PaperForm> paperForms(const std::string& printer);
std::vector<std::pair<int16_t, std::string>> paperSources(const std::string& printer);
DEVMODE mergeSettings(const std::string& printer, const DEVMODE& wanted);  // what the printer can do of it
Size paperTwips(const DEVMODE&);  // as it is turned; letter when nothing is said
CDC printerInformation(const std::string& printer,
                       const DEVMODE&);  // measures for the printer's page; any thread

// One job, which may print several documents after each other. Nothing appears under the port's name before
// EndDoc has succeeded.
//
// A port that is a folder takes a new file with the job's title as its name. An empty port is the printer's
// own.
//
// It is the context of its pages, and keeps what was selected. Outside a page it only measures.
class PrintJob : public CDC {
 public:
  PrintJob(const std::string& printer, const std::string& port, const DEVMODE&);
  ~PrintJob() override;  // aborts an unfinished job
  // With an output file, this document goes there in place of the port, whatever the printer.
  ErrorCode StartDoc(const std::string& title, const std::string& outputFile = {});
  bool documentIsOpen() const;
  bool goesToPaper() const;  // not into a file
  CDC& StartPage();          // answers the job itself
  ErrorCode EndPage();       // a failure ends the job without a trace
  ErrorCode EndDoc();        // a document without pages leaves nothing
  void AbortDoc();
  const std::string& path() const;  // the file that EndDoc has written; empty when it went to another printer

 private:
  struct Job;
  std::unique_ptr<Job> job_;
};

// A JPEG picture onto a printed page with its bytes as they are: sharper and smaller than its pixels. False
// where the context is no such page, or the bytes are no such picture: draw the pixels then.
bool drawJpeg(CDC&, std::string_view bytes, Rect to);

}  // namespace vr
