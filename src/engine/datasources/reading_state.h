// How far a data source has its records.
#pragma once
#include <cstdint>
#include <optional>

namespace vr {

struct ReadingState {
  // ---- What is there
  bool holdsRecords = false;    // The saved records are all that this reading gives.
  bool allRead = false;         // The formulas of reading time are evaluated for all records.
  bool totalsComplete = false;  // The totaller has every record.
  bool indexComplete = true;    // The view knows the order of all saved records.
  bool viewComplete = true;     // The view knows which saved records are selected.
  bool finished = false;        // The last reading has ended, or failed.

  // ---- How it reads
  bool throughView = false;      // Saved records are selected and sorted by the view, without a copy.
  bool allFirst = false;         // Nobody gets a record before all are read.
  bool keepsOrder = false;       // The records come in their final order, and are saved so.
  bool selectsHere = false;      // The server does not apply the whole selection.
  bool rereadConstants = false;  // The next query also reads what is known before records are.
  bool rereadAsked = false;      // MarkForRefresh was called; the next analysis has records selected again.
  bool viewMustRestart = false;  // The view begins anew before a record is handed out.
  bool isApplied = false;        // A run of the analysis was applied, and holds still.

  // ---- The reading that is going on
  bool readingAll = false, stopped = false, queryOpen = false, variablesBound = false;
  uint32_t fetched = 0, selected = 0, passed = 0, added = 0;  // records
  uint32_t expected = 0;                                      // records in all, as far as the source knows
  uint16_t indexedPages = 0;
  std::optional<uint32_t> limit;

  bool IsReadingComplete() const {
    return totalsComplete && holdsRecords && indexComplete && allRead && viewComplete;
  }
  bool IsComplete() const { return finished && holdsRecords && totalsComplete && indexComplete && allRead; }
};

}  // namespace vr
