#pragma once

#include <QWidget>
#include <functional>

// The toolkit wants to run the program from a loop of its own. Here the program runs, and the toolkit works
// only while it is asked for input. What follows from that:
//
// - It paints only then, too. Long work that wants to be seen asks for input now and then.
// - It deletes some of its objects "later", which means in that loop. LetToolkitWork() deletes them.
// - When the display goes, it calls exit(), whatever the program is doing. EndWithDisplay ends it then.
// - A window gets its border some time after it was shown. WhenItHasABorder() waits for that.
//
// A dialog of the toolkit does run a loop, and an open menu holds up the program.

namespace desktop {

// With all that has come in. When told to wait, it waits until something does.
void LetToolkitWork(bool waits);

// exit() ends static objects, which windows, timers and threads may still use. While one of these lives, it
// ends the program at once instead, with status 1. Belongs to the thread of the windows.
class EndWithDisplay {
 public:
  EndWithDisplay();
  ~EndWithDisplay();
  EndWithDisplay(const EndWithDisplay&) = delete;
};

bool HasBorder(const QWidget& window);
void WhenItHasABorder(QWidget& window, std::function<void()> act);  // of a window that is shown

}  // namespace desktop
