// What the engine shares with the libraries that write a format ("k7m*", "vrxf_*") and those that deliver the
// result ("k7t*"). It knows no report objects: layout_api.h describes a report's design, grid_api.h its
// grids, options_api.h what a client may set.
//
//   format library        KOMInitialize, KOMGetVersion                once for each load
//                         KOMGetExportFormats
//   one export            KOMInitExportFormat -> KOTInitExportDestination
//                         KOMStartJob -> records or pages, with callbacks -> KOMEndJob
//                         KOTExportToDestination
//                         KOMTermExportFormat, KOTTermExportDestination
//
// Texts are UTF-8. Every block begins with its own size, so that either side may be older: what lies beyond
// the size counts as 0. Lengths and places are twips.
#pragma once
#include <cstddef>
#include <cstdint>

#include "output/export/layout_api.h"

namespace vr {

struct ExportGridLayout;
struct ExportGridLayoutEx;

// What entries and callbacks answer. -1 and all other numbers are failures, for which the library has a text.
enum ExportCode : int32_t {
  kExportFailed = -1,
  kExportDone = 0,
  kExportNotImplemented = 1,
  kExportNoMemory = 2,
  kExportDiskFull = 3,
  kExportWrongObject = 5,  // from callbacks: the object is of another kind, or there is no record
  kExportCancelled = 6,
  kExportMissing = 7,  // the entry, or the whole library
};

enum ExportInterfaceVersion : uint16_t {
  kExportVersion100 = 0x0100,
  kExportVersion452 = 0x0452,
  kExportVersion500 = 0x0500,
  kExportVersion800 = 0x0800,
};

using ExportHandle = void*;  // the library's own object for one export

struct ExportJobContext;  // the engine's; first argument of every callback

// ---- What a format library offers

// What it is fed with. Numbers that are not here count as Records.
enum class ExportFeed : uint16_t {
  Design = 0,  // the report information alone
  Records = 1,
  Pages = 2,
  ReportFile = 3,       // The engine saves the report itself, in its current format
  OlderReportFile = 4,  // or in the older one.
  ReportFileToo = 5,    // as ReportFile
  RecordsToo = 9,       // as Records
};

// What the pages given to a library contain besides what is drawn.
enum ExportPageOptions : uint16_t {
  kPageFields = 1 << 0,          // the values of fields
  kPageFieldsAndGrids = 1 << 1,  // the same, with all parts of their formats
  kPageValueFormats = 1 << 3,    // Values that are paragraphs, such as RTF, keep their own fonts.
  kPageVectors = 1 << 8,         // Charts, maps and drawings are enhanced metafiles instead of bitmaps.
  kPagePictures = 1 << 9,        // Pictures have their own resolution and colours. Some are JPEG files.
  kPageTexts = 1 << 10,          // Texts are whole, on one line, where the page has no room for them.
};

struct ExportFormatInfo {
  uint32_t size = sizeof(ExportFormatInfo);
  const char* name;          // for the user; of several formats that write the same only one has a name
  uint32_t formatId;         // within the library
  uint16_t leftToRight = 0;  // 1: the objects of a line come in the order of their left edges
  uint16_t reserved = 0;
  ExportFeed feed = ExportFeed::Records;  // since version 0x800; so are the next
  uint16_t pageOptions = 0;               // ExportPageOptions
};

struct ExportFormatList {
  uint32_t size = sizeof(ExportFormatList);
  uint32_t count;
  const ExportFormatInfo* const* formats;
};

// A file that the format consists of.
struct ExportFileInfo {
  uint32_t size = sizeof(ExportFileInfo);
  int32_t writtenByLibrary = 0;    // 1: the library names and writes it itself
  const char* fileName = nullptr;  // then
  const char* mimeType = nullptr;  // these three are handed on to the destination
  const char* documentType = nullptr;
  const char* program = nullptr;
  const char* extension = nullptr;  // without the point
};

// The list may grow by files that the library writes itself, until the job has ended.
struct ExportFileList {
  uint32_t size = sizeof(ExportFileList);
  uint32_t count;
  const ExportFileInfo* const* files;
};

// ---- The callbacks of a running job

struct ExportRecordInfo {
  uint32_t size = sizeof(ExportRecordInfo);
  uint32_t recordNumber;  // from 1; 0: the report has no records
  uint16_t groupsBegun;   // levels whose headers stand before this record
  uint16_t groupsEnded;   // levels whose footers stand behind it
  int32_t isLast;
};

struct ExportGroupPath {
  uint16_t reserved;  // the library's own
  uint16_t count;     // out
  uint32_t* values;   // room for as many as the report has groups
};

// A value as it is, before any format. Dates are days, times are seconds; numbers have their true size.
struct ExportValue {
  ExportValueType type;
  int32_t isNull;
  double number;  // also 0 and 1 for booleans
  int32_t year, month, day;
  int32_t seconds;    // since midnight
  const char* text;   // texts and memos
  const void* bytes;  // pictures and other long binary values
  uint32_t length;    // of text or bytes
};

// A value as text, and the settings by which it became one.
struct ExportValueFormat {
  uint32_t size = sizeof(ExportValueFormat);
  const char* currencySymbol;
  const char* thousandSymbol;
  int32_t currencyPosition;  // a VRCurrencyPositionType; 1 by default
  const char* empty1;        // always an empty text, and so is empty2
  const char* decimalSymbol;
  const char* zeroValue;
  const char* text;  // the value's text
  uint16_t kind;     // 0 text, 1 number, 2 date, 3 time
  const char* firstSeparator;
  const char* secondSeparator;
  const char* empty2;
  const char* amText;
  const char* pmText;
  int32_t hasFormat;  // always 1
};

enum class ExportPictureKind : uint32_t { Encoded, Metafile, Bitmap };

struct ExportPicture {
  uint32_t size = sizeof(ExportPicture);
  ExportPictureKind kind;  // Encoded: PNG, JPEG, BMP or TIFF, as the bytes tell. Metafile: an enhanced one
  const void* bytes;
  uint32_t length;        // 0: the record has no picture
  int32_t width, height;  // twips
};

// Each callback takes the context first. What it hands out stays valid until the same callback is called
// again. `object` is a record that the library got: of a report object, of a page object or of an embedded
// field.
struct ExportJobInfo {
  using Context = ExportJobContext*;
  using Object = const ExportRecord*;

  uint32_t size = sizeof(ExportJobInfo);
  Context context;
  void* referenceContext;  // a CDC on the report's printer, for measuring

  // ---- Sections. Pushing those of an area, or a single one, fires their format events; popping them ends
  // what the events have changed. Unless `seek` is 0, their formulas are evaluated first, as TestConditions
  // does.
  int32_t (*PushConditions)(Context, const ExportAreaInfo*, int32_t seek);
  int32_t (*PopConditions)(Context);
  int32_t (*TestConditions)(Context);

  // ---- Values of the current record
  int32_t (*GetFormattedValue)(Context, Object, const ExportValueFormat**, ExportValueType*);
  int32_t (*GetValue)(Context, Object, const ExportValue**, ExportValueType*);
  // The format may be null: then it is the object's own.
  int32_t (*FormatValue)(Context, Object, const ExportPageValueFormat*, int32_t reserved, const ExportValue*,
                         const ExportValueFormat**);
  int32_t (*GetRecordGridLayout)(Context, const ExportGridLayout**);

  // ---- Output files of the engine, by their number in the file list
  int32_t (*WriteOutput)(Context, uint32_t file, const void* bytes, uint32_t length, uint32_t* written);
  int32_t (*SeekOutput)(Context, uint32_t file, int32_t origin, int64_t offset, uint64_t* position);

  int32_t (*GetPicture)(Context, Object, const ExportPicture**);
  int32_t (*PushCondition)(Context, const ExportSectionInfo*, int32_t seek);

  // ---- Fields within texts
  int32_t (*GetFormattedElementValue)(Context, Object, const ExportValueFormat**, ExportValueType*);
  int32_t (*GetElementValue)(Context, Object, const ExportValue**, ExportValueType*);
  int32_t (*FormatElementValue)(Context, Object, const ExportFieldValueFormat*, int32_t reserved,
                                const ExportValue*, const ExportValueFormat**);

  int32_t (*GetGridLayout)(Context, Object grid, const ExportGridLayoutEx**);
  int32_t (*GetElementPicture)(Context, Object, const ExportPicture**);

  // ---- Formats, with their conditional formulas evaluated for the current record
  int32_t (*GetFontColour)(Context, Object, const ExportFontInfo**);
  int32_t (*GetBorderFormat)(Context, Object, const ExportBorderInfo**);
  int32_t (*GetFieldFormat)(Context, Object, int32_t reserved, const ExportFieldFormatSet**);
  int32_t (*GetObjectFormat)(Context, Object, const ExportObjectFormat**);
  // `shown` is 0 also for a section that is left out because it is blank.
  int32_t (*GetSectionFormat)(Context, Object, const ExportSectionFormat**);

  // Runs the whole job of a subreport for the current record, with a handle of the library's own.
  int32_t (*ExportSubreport)(Context, Object, ExportHandle);
  int32_t (*GetRecordInfo)(Context, ExportRecordInfo*);
  int32_t (*GetGroupPath)(Context, uint32_t level, ExportGroupPath*);

  // ---- Formats for another record
  int32_t (*GetFontColourAt)(Context, Object, const ExportFontInfo**, uint32_t record);
  int32_t (*GetBorderFormatAt)(Context, Object, const ExportBorderInfo**, uint32_t record);
  int32_t (*GetFieldFormatAt)(Context, Object, int32_t reserved, const ExportFieldFormatSet**,
                              uint32_t record);
  int32_t (*GetObjectFormatAt)(Context, Object, const ExportObjectFormat**, uint32_t record);

  // ---- Texts
  int32_t (*GetTextObjectContent)(Context, Object, const ExportTextInfo**, ExportValueType*);
  int32_t (*GetTextObjectLines)(Context, Object, const ExportTextLayout**);
  int32_t (*GetSubreportName)(Context, Object, const char**);

  // Whether pages leave the object out by its option "Suppress If Duplicated": the record before shows the
  // same.
  int32_t (*RepeatsLast)(Context, Object, int32_t* repeats);

  const char* targetFolder;  // where the first output file will stand; empty: only the destination knows
};

// ---- The entries of a format library. Those marked ? may be missing.

namespace komEntry {
using KOMInitialize = int32_t(uint32_t engineVersion);
using KOMTerminate = void();
using KOMGetVersion = uint16_t();
using KOMGetExportFormats = const ExportFormatList*();
// Without options the library asks the user for them, if its format has any. `parent` is a window or null.
using KOMInitExportFormat = int32_t(void* parent, const ExportReportInfo*, uint32_t formatId,
                                    const void* encodedOptions, ExportHandle*, const ExportFileList**);
using KOMTermExportFormat = int32_t(ExportHandle, uint32_t abandoned);
using KOMEncodeFormatOptions = int32_t(ExportHandle, void** options, uint32_t* length);
// Turns encoded options in place into the plain block of options_api.h.
using KOMDecodeFormatOptions = int32_t(ExportHandle, void* encodedOptions);
using KOMFreeFormatOptions = int32_t(uint32_t formatId, void* encodedOptions);
using KOMStartJob = int32_t(ExportHandle, const ExportJobInfo*);
using KOMEndJob = int32_t(ExportHandle);
// `groupCount` groups end with the record. A library that has KOMProcessRecordEx gets only that call.
using KOMProcessRecord = int32_t(ExportHandle, uint16_t groupCount, int32_t isLast);
using KOMProcessRecordEx = int32_t(ExportHandle, const ExportRecordInfo*);  // ?
// The page number that the record reader shows to formulas.
using KOMGetPageN = uint32_t(ExportHandle);
// A library that counts page ranges gets the pages in these. Any other is asked for each page whether it
// needs it. Pages come by KOMProcessMemPage, or as files to a library without that entry.
using KOMPageNeeded = int32_t(ExportHandle, uint32_t page, int32_t* needed);                        // ?
using KOMGetNPageRanges = uint16_t(ExportHandle);                                                   // ?
using KOMGetNthPageRange = int32_t(ExportHandle, uint16_t index, uint32_t* first, uint32_t* last);  // ?
using KOMProcessPage = int32_t(ExportHandle, uint32_t page, int16_t isLast, const char* path);      // ?
using KOMProcessMemPage = int32_t(ExportHandle, uint32_t page, int16_t isLast, const void* bytes,
                                  uint32_t length);  // ?
using KOMGetErrorText = const char*(ExportHandle);   // null before there is a handle
// 0: the engine keeps the encoded options themselves, and gives them back by KOMFreeFormatOptions. Otherwise,
// and without this entry, it copies them.
using KOMCallerFreesEncodedOptions = uint16_t();  // ?
}  // namespace komEntry

// ---- Destinations

struct ExportDestinationInfo {
  uint32_t size = sizeof(ExportDestinationInfo);
  const char* name;
  uint32_t destinationId;
};

struct ExportDestinationList {
  uint32_t size = sizeof(ExportDestinationList);
  uint32_t count;
  const ExportDestinationInfo* const* destinations;
};

struct ExportFileSpec {
  uint32_t size = sizeof(ExportFileSpec);
  int32_t writtenByLibrary;
  const char* fileName;  // these five as in ExportFileInfo
  const char* mimeType;
  const char* documentType;
  const char* program;
  const char* temporaryFolder;
  const char* suggestedName;  // "orders.pdf", "*.pdf" or "orders.*"
  const char* extension;
};

// What the format gives to the destination. The list grows with that of the format; one that the destination
// has read before stays as it was.
struct ExportFormatOutput {
  uint32_t size = sizeof(ExportFormatOutput);
  uint32_t formatId;
  ExportHandle format;
  uint32_t count;
  const ExportFileSpec* const* files;
  const char* reportFileName;
  const char* title;
  const char* comments;  // null for a subreport
};

// How a destination wants the files. It may be null.
struct ExportDestinationIO {
  uint32_t size = sizeof(ExportDestinationIO);
  uint32_t count = 0;
  const char* const* fileNames = nullptr;  // some may be null
  // With `open` the engine writes every file through these, and none of its own. The first three do not get
  // the file's number: `reserved` is always 0. Files are opened and closed in the order of the format's list.
  int32_t (*open)(ExportHandle, uint32_t reserved) = nullptr;
  int32_t (*close)(ExportHandle, uint32_t reserved) = nullptr;    // for each file of a finished export
  int32_t (*abandon)(ExportHandle, uint32_t reserved) = nullptr;  // for each open file of another one
  int32_t (*write)(ExportHandle, uint32_t file, const void* bytes, uint32_t length,
                   uint32_t* written) = nullptr;
  int32_t (*seek)(ExportHandle, uint32_t file, int32_t origin, int64_t offset, uint64_t* position) = nullptr;
};

struct ExportOutputFiles {
  uint32_t size = sizeof(ExportOutputFiles);
  uint32_t count;
  const char* const* fileNames;  // null for those written through the destination
  ExportJobContext* context;
  // Libraries expect these if the engine wrote a file, but each answers kExportNotImplemented: what was
  // written is read by the names above.
  int32_t (*open)(ExportJobContext*, uint32_t reserved);
  int32_t (*close)(ExportJobContext*, uint32_t reserved);
  int32_t (*abandon)(ExportJobContext*, uint32_t reserved);
  int32_t (*read)(ExportJobContext*, uint32_t file, void* bytes, uint32_t length, uint32_t* got);
  int32_t (*write)(ExportJobContext*, uint32_t file, const void* bytes, uint32_t length, uint32_t* written);
};

namespace kotEntry {  // All must be there.
using KOTInitialize = int32_t(uint32_t engineVersion);
using KOTTerminate = void();
using KOTGetVersion = uint16_t();
using KOTGetExportDestinations = const ExportDestinationList*();
using KOTInitExportDestination = int32_t(void* parent, uint32_t destinationId, const void* encodedOptions,
                                         const ExportFormatOutput*, ExportHandle*,
                                         const ExportDestinationIO**);
using KOTTermExportDestination = int32_t(ExportHandle, uint32_t abandoned);
using KOTEncodeDestinationOptions = int32_t(ExportHandle, void** options, uint32_t* length);
using KOTDecodeDestinationOptions = int32_t(ExportHandle, void* encodedOptions);
using KOTFreeDestinationOptions = int32_t(uint32_t destinationId, void* encodedOptions);
using KOTExportToDestination = int32_t(ExportHandle, const ExportOutputFiles*);
using KOTGetErrorText = const char*(ExportHandle);
}  // namespace kotEntry

}  // namespace vr
