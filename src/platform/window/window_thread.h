// One thread has the windows: that of the toolkit's application, or the program's first one while there is
// none. No other shows any or asks anybody, for nobody says that the first one serves them.
#pragma once

namespace vr {

// Whether the calling thread has the windows, or works for that thread while it waits.
bool mayShowWindows();

// Lets a thread show windows in place of the one that waits for it and serves them meanwhile:
//
//   const WindowLoan loan;             // in the thread that will wait
//   const WindowLoan::Use use(loan);   // in the one that works for it
class WindowLoan {
 public:
  WindowLoan();  // lends nothing when the calling thread may show no windows itself

  class Use {
   public:
    explicit Use(const WindowLoan&);
    ~Use();
    Use(const Use&) = delete;

   private:
    const bool before_;
  };

 private:
  const bool lends_;
};

}  // namespace vr
