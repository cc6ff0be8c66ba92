// A program that does anything at any moment. While one of its reports is printed, exported, saved or shown,
// its timer and its handlers of events call whatever they like, also on the same report.
//
//   RandomHost host(application, seed);   // beside a folder with the reports of host_reports.h
//   host.Run(12);
//   CHECK(host.GetUnclear() == "");
#pragma once
#include <memory>

#include "client/Application.h"
#include "client/Report.h"
#include "client/viewer/page_source.h"
#include "platform/window/window.h"
#include "random_call.h"

namespace vr {

class RandomHost {
 public:
  static constexpr uint32_t kFirstWithChanges = 10'000'000;  // From this seed on it hears of changes, too.
  // Reads ../plain.rpt and the others, and writes into the current folder.
  RandomHost(client::Application, uint32_t seed, bool tells);
  ~RandomHost();

  void Run(int runs);
  // What was refused without a reason, or ended by something else than a failure: a line for each.
  const std::string& GetUnclear() const { return unclear_; }

 private:
  class ChangeSink;
  struct Shown {
    client::Report report;
    std::shared_ptr<client::PageSource> pages;
    std::vector<client::Listening> heard;
  };
  class Timer : public CWnd {
   public:
    explicit Timer(RandomHost&);

   private:
    intptr_t OnMessage(const Msg&) override;
    RandomHost& host_;
  };
  struct Action {
    const char* name;
    void (RandomHost::*run)();
  };
  static const Action kRuns[], kMoments[];

  void make(const std::string& name, const std::function<void()>&);
  void make(const Action&);
  void meanwhile(const char* from, uint32_t chance);  // one time in so many
  void tell(const std::string&) const;
  void answer(CDialog&);  // sometimes as someone who agrees with it; else it is cancelled
  Shown& any() { return shown_[chance_.below(std::size(shown_))]; }
  client::Report anyReport();  // also a subreport
  std::shared_ptr<client::PageSource> anyPages();
  client::ReportViewName anyView();

  void print();
  void exportFile();
  void save();
  void saveOlder();
  void read();
  void showPage();
  void showLastPage();
  void showGroups();
  void findText();
  void refresh();
  void renderHtml();

  void open(Shown&);
  void open();
  void close();
  void closePages();
  void discard();
  void cancel();
  void logOff();
  void removeGroup();
  void removeSection();
  void removeObject();
  void select();
  void answerParameters();
  void undo();
  void callAnything();

  const client::Application application_;
  const bool hearsChanges_;
  Chance chance_;
  RandomCall call_{chance_};
  const bool tells_;
  Shown shown_[3];
  std::string unclear_;
  int depth_ = 0, left_ = 0;  // calls that may still come in the middle of this run
  uint32_t pace_ = 1;         // The timer calls something one time in so many.
  Timer timer_{*this};
};

}  // namespace vr
