// The event loop, and what the system's screen looks like. The application of the toolkit is made on first
// use, and used as it is when the host has one.
#pragma once
#include <cstdint>
#include <exception>
#include <functional>

#include "platform/window/window.h"

namespace vr {

// A program of its own runs its windows by GetMessage (system/thread.h); within a host the host's loop serves
// them.
void PumpMessages();  // serves what waits, without waiting
// Called whenever a loop has nothing to do; false: not again until something has happened.
void onIdle(std::function<bool()>);
// Takes what a message throws while the host's own loop runs, so that nobody else can. Without it, a line
// goes to the standard error output.
void onLostException(std::function<void(std::exception_ptr)>);

bool hasDisplay();  // Else there is nobody to ask, and questions count as Cancel. See window_thread.h.
void MessageBeep();
void Wait(bool on);        // the hourglass for the whole program; counted. Only for CWaitCursor: use that.
void ShowCursor(bool on);  // counted, too

inline constexpr int COLOR_SCROLLBAR = 0, COLOR_BACKGROUND = 1, COLOR_ACTIVECAPTION = 2, COLOR_MENU = 4,
                     COLOR_WINDOW = 5, COLOR_WINDOWFRAME = 6, COLOR_MENUTEXT = 7, COLOR_WINDOWTEXT = 8,
                     COLOR_CAPTIONTEXT = 9, COLOR_APPWORKSPACE = 12, COLOR_HIGHLIGHT = 13,
                     COLOR_HIGHLIGHTTEXT = 14, COLOR_BTNFACE = 15, COLOR_BTNSHADOW = 16, COLOR_GRAYTEXT = 17,
                     COLOR_BTNTEXT = 18, COLOR_BTNHIGHLIGHT = 20, COLOR_3DDKSHADOW = 21, COLOR_3DLIGHT = 22,
                     COLOR_INFOTEXT = 23, COLOR_INFOBK = 24;
Color GetSysColor(int index);
inline constexpr int SM_CXSCREEN = 0, SM_CYSCREEN = 1, SM_CXVSCROLL = 2, SM_CYHSCROLL = 3, SM_CYCAPTION = 4,
                     SM_CXBORDER = 5, SM_CYBORDER = 6, SM_CXDLGFRAME = 7, SM_CYDLGFRAME = 8, SM_CXICON = 11,
                     SM_CYICON = 12, SM_CXFULLSCREEN = 16, SM_CYFULLSCREEN = 17, SM_SWAPBUTTON = 23,
                     SM_CXFRAME = 32, SM_CYFRAME = 33, SM_CXDOUBLECLK = 36, SM_CYDOUBLECLK = 37,
                     SM_DBCSENABLED = 42, SM_CXEDGE = 45, SM_CYEDGE = 46, SM_CXSMICON = 49, SM_CYSMICON = 50,
                     SM_CXDRAG = 68, SM_CYDRAG = 69;
int GetSystemMetrics(int index);
Point GetCursorPos();
int16_t GetKeyState(int key);  // < 0: down

}  // namespace vr
