// The libraries that write a format ("k7m*", "vrxf_*") and those that deliver the result ("k7t*"). Each entry
// of export_api.h is one member, which is called like a function and loads the library first. Where the
// library cannot be loaded or lacks the entry, it answers kExportMissing, or an empty result.
#pragma once
#include <algorithm>
#include <cstring>

#include "framework/app/library.h"
#include "output/export/export_api.h"

namespace vr {

// A plug-in "vrxf_pdf" takes the place of the format library "k7mpdf".
inline constexpr std::string_view kFormatPrefix = "k7m", kPluginPrefix = "vrxf_";

// The title of a library whose name stands in options: "KOMPDF.DLL", as older clients know it, is k7mpdf.
std::string currentExportTitle(std::string_view name);

// A record as we know it, made from that of an older or newer library: what lies beyond its size is 0.
template <class Record>
Record wholeRecord(const Record& given) {
  Record record;
  std::memset(static_cast<void*>(&record), 0, sizeof record);
  std::memcpy(static_cast<void*>(&record), &given, std::min<size_t>(given.size, sizeof record));
  return record;
}

// The options of a format or destination, in the library's own form. Null: the library asks the user, if
// there is anything to ask. The last one who shares them gives them back to whoever made them.
using ExportOptionsBlock = std::shared_ptr<void>;
ExportOptionsBlock copyExportOptions(const void* block, uint32_t length);

// What both kinds of library have.
class ExportDll : public QMDLLModule {
 public:
  ~ExportDll() override;
  uint16_t version = 0;  // an ExportInterfaceVersion, once the library is loaded

  // What an answer means where a step has no rule of its own. 0 for kExportDone; the text is the library's.
  static ErrorCode ToError(int32_t answer, const char* text);
  // The usual rule of a step: kExportCancelled gives error::userCancelled, any other failure the given error
  // with the library's text.
  static ErrorCode ToStepError(int32_t answer, ErrorCode failure, const char* text);

 protected:
  struct Kind;  // how the libraries of one kind begin
  ExportDll(std::string fileName, const Kind&);

  template <class Signature>
  using Entry = LibraryEntry<Signature>;
  static constexpr int32_t kMissing = kExportMissing;

 private:
  ErrorCode BindEntries() final;
  ErrorCode UnbindEntries() final;

  const Kind& kind_;

 public:
  Entry<komEntry::KOMInitialize> Initialize;
  Entry<komEntry::KOMTerminate> Terminate;
  Entry<komEntry::KOMGetVersion> GetVersion;
};

class ExportFormatDll final : public ExportDll, public std::enable_shared_from_this<ExportFormatDll> {
 public:
  explicit ExportFormatDll(std::string fileName);

  // Keeps what EncodeFormatOptions has answered: a copy, or the library's own block if it wants it back.
  ExportOptionsBlock KeepOptions(uint32_t formatId, void* encoded, uint32_t length);
  // Whether it takes back the options that it has encoded.
  bool OwnsEncodedOptions() {
    return Load() == 0 && CallerFreesEncodedOptions && !CallerFreesEncodedOptions();
  }

  Entry<komEntry::KOMGetExportFormats> GetExportFormats{*this, "KOMGetExportFormats", nullptr};
  Entry<komEntry::KOMInitExportFormat> InitExportFormat{*this, "KOMInitExportFormat", kMissing};
  Entry<komEntry::KOMTermExportFormat> TermExportFormat{*this, "KOMTermExportFormat", kMissing};
  Entry<komEntry::KOMEncodeFormatOptions> EncodeFormatOptions{*this, "KOMEncodeFormatOptions", kMissing};
  Entry<komEntry::KOMDecodeFormatOptions> DecodeFormatOptions{*this, "KOMDecodeFormatOptions", kMissing};
  Entry<komEntry::KOMFreeFormatOptions> FreeFormatOptions{*this, "KOMFreeFormatOptions", kMissing};
  Entry<komEntry::KOMStartJob> StartJob{*this, "KOMStartJob", kMissing};
  Entry<komEntry::KOMEndJob> EndJob{*this, "KOMEndJob", kMissing};
  Entry<komEntry::KOMProcessRecord> ProcessRecord{*this, "KOMProcessRecord", kMissing};
  Entry<komEntry::KOMGetPageN> GetPageN{*this, "KOMGetPageN", 0};
  Entry<komEntry::KOMGetErrorText> GetErrorText{*this, "KOMGetErrorText", nullptr};

  // ---- Entries that a library may lack. `if (library.PageNeeded)` tells, once it is loaded. The first
  // answer is for a library that cannot be loaded, the second for one without the entry.
  Entry<komEntry::KOMProcessRecordEx> ProcessRecordEx{*this, "KOMProcessRecordEx", kMissing, kMissing};
  Entry<komEntry::KOMPageNeeded> PageNeeded{*this, "KOMPageNeeded", kMissing, kMissing};
  Entry<komEntry::KOMGetNPageRanges> GetNPageRanges{*this, "KOMGetNPageRanges", 0, 0};
  Entry<komEntry::KOMGetNthPageRange> GetNthPageRange{*this, "KOMGetNthPageRange", kMissing, kMissing};
  Entry<komEntry::KOMProcessPage> ProcessPage{*this, "KOMProcessPage", kMissing, kMissing};
  Entry<komEntry::KOMProcessMemPage> ProcessMemPage{*this, "KOMProcessMemPage", kMissing, kMissing};
  Entry<komEntry::KOMCallerFreesEncodedOptions> CallerFreesEncodedOptions{
      *this, "KOMCallerFreesEncodedOptions", 0, 0};
};

class ExportDestinationDll final : public ExportDll {
 public:
  explicit ExportDestinationDll(std::string fileName);

  Entry<kotEntry::KOTGetExportDestinations> GetExportDestinations{*this, "KOTGetExportDestinations", nullptr};
  Entry<kotEntry::KOTInitExportDestination> InitExportDestination{*this, "KOTInitExportDestination",
                                                                  kMissing};
  Entry<kotEntry::KOTTermExportDestination> TermExportDestination{*this, "KOTTermExportDestination",
                                                                  kMissing};
  Entry<kotEntry::KOTEncodeDestinationOptions> EncodeDestinationOptions{*this, "KOTEncodeDestinationOptions",
                                                                        kMissing};
  Entry<kotEntry::KOTDecodeDestinationOptions> DecodeDestinationOptions{*this, "KOTDecodeDestinationOptions",
                                                                        kMissing};
  Entry<kotEntry::KOTFreeDestinationOptions> FreeDestinationOptions{*this, "KOTFreeDestinationOptions",
                                                                    kMissing};
  Entry<kotEntry::KOTExportToDestination> ExportToDestination{*this, "KOTExportToDestination", kMissing};
  Entry<kotEntry::KOTGetErrorText> GetErrorText{*this, "KOTGetErrorText", nullptr};
};

// ---- What the libraries offer. The infos are copies: what an older library's record lacks is 0.

struct ExportFormat {
  std::shared_ptr<ExportFormatDll> library;  // null: none
  ExportFormatInfo info{};
  uint32_t GetId() const { return info.formatId; }
  std::string GetName() const { return info.name ? info.name : ""; }  // empty: not for the dialog
};

struct ExportDestination {
  std::shared_ptr<ExportDestinationDll> library;  // null: none
  ExportDestinationInfo info{};
  uint32_t GetId() const { return info.destinationId; }
  std::string GetName() const { return info.name ? info.name : ""; }
};

// What one export uses.
struct ExportRequest {
  ExportFormat format;
  ExportOptionsBlock formatOptions;
  ExportDestination destination;
  ExportOptionsBlock destinationOptions;
};

}  // namespace vr
