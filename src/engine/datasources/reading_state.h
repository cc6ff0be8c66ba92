// How far a data source has its records, and how it reads them.
#pragma once
#include <cstdint>
#include <optional>

namespace vr {

struct ReadingState {
  // ---- What is there
  bool holdsRecords = false;      // The saved records are all that the reading gave.
  bool formulasComplete = false;  // The records have the values of the formulas of reading time.
  bool viewComplete = true;       // The view knows which of them are selected.
  bool indexComplete = true;      // The view knows the order of each of their pages.
  bool totalsComplete = false;    // The totaller has all that are selected.
  bool finished = false;          // The last reading has ended, or failed.
  bool isCutShort = false;        // The user has cancelled the reading, and is shown what there was by then.
  bool hasDamagedRecords = false, hasDamagedTotals = false;  // as the last run has found
  bool hasVariables = false;                                 // Reading has left values in variables.
  bool leavesOut = false;          // The report's selection, or the server's, may have left out records.
  bool discardsOthers = false;     // Reading has left out records whose group discards them.
  bool hasOtherTextOrder = false;  // A file's records lie as another region or release orders texts.

  // ---- How it reads
  bool isPlanned = false;         // false for what was loaded, until the report is analysed
  bool allFirst = false;          // Nobody gets a record before all are read.
  bool keepsOrder = false;        // The records come in their final order, and are saved so.
  bool selectsHere = true;        // The server does not apply the whole selection.
  bool isSelectionStale = false;  // MarkForRefresh was called: the next run has the records selected again.
  std::optional<uint32_t> limit;  // of the records that pass

  // ---- How far it is
  uint32_t fetched = 0, passed = 0;
  uint32_t expected = 0;  // records in all, as far as the source knows
  uint32_t added = 0;     // records of the view that the totaller has

  uint32_t GetTotalledCount() const { return holdsRecords ? added : passed; }
  bool IsReadingComplete() const {
    return totalsComplete && holdsRecords && indexComplete && formulasComplete && viewComplete;
  }
  bool IsComplete() const { return finished && !isCutShort && IsReadingComplete(); }
};

}  // namespace vr
