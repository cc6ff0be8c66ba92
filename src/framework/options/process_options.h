// What a client sets for all threads at once, though each works on its own copy of the options.
#pragma once

namespace vr {

// Whether the database layer shows its errors: DatabaseOptionsGroup::morePrintEngineErrorMessages of every
// thread, from its next look at the options on. It holds until the engine stops.
void ShowDatabaseErrors(bool);

// While this lives, the calling thread keeps what a report wishes instead; a choice made meanwhile counts
// afterwards. They may nest.
class DatabaseErrorsHold {
 public:
  DatabaseErrorsHold();
  ~DatabaseErrorsHold();
  DatabaseErrorsHold(const DatabaseErrorsHold&) = delete;
};

}  // namespace vr
