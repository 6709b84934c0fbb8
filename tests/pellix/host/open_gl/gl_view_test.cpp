#include "pellix/host/open_gl/gl_view.h"

#include <GL/gl.h>
#include <gtest/gtest.h>

#include "framework/application/events/input.h"
#include "pellix/host/dialogs/modal_dialog.h"
#include "pellix/host/handles.h"
#include "tests/support/display_scale.h"
#include "tests/support/environment.h"
#include "tests/support/opened_resources.h"
#include "tests/support/scripted_application.h"

namespace {

constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kGrey = 0x7F7F7F;

// One view has room, one is on the second page, and one sticks out of what it lies in.
enum ID : int32_t { kFree = 1, kTabs, kOnPage, kCut };
constexpr const char* kLayout =
    "WINT 128\n"
    "  size = 300 200\n"
    "  Zq_GLView 1 at 20 30 100 90\n"
    "  TabControl 2 at 120 10 290 100 \"One\" \"Two\"\n"
    "    BranchItem\n"
    "    BranchItem\n"
    "      Zq_GLView 3 at 140 40 220 80\n"
    "  Group 5 at 20 110 120 190 \"Cut\"\n"
    "    Zq_GLView 4 at 40 130 160 250\n";

class Dialog {
 public:
  Dialog() {
    window.ShowModeless();
    Run();
  }
  ~Dialog() { FWDeleteWindow(&window); }

  void Run() { application.Run(); }
  ZqDialog* Handle() { return HandleOf<ZqDialog>(&window); }
  ZqControl* View(int32_t id) { return Zq_FindControlByID(Handle(), id); }

  uint32_t ColorAt(int32_t h, int32_t v) {  // in the content
    const FWPoint point{int16_t(v + window.GetFrameOffsetV()), int16_t(h + window.GetFrameOffsetH())};
    const desktop::Point pixel = FWScalePoint(point);
    return desktop::Get().windows.Pixels(window.GetHWND()).Row<uint32_t>(pixel.y)[pixel.x] & 0xFFFFFF;
  }

  test_support::ScriptedApplication application;

 private:
  const test_support::OpenedResources resources{test_support::ListedResources(kLayout)};

 public:
  Zq_ModalDialog& window = *new Zq_ModalDialog({MacCurResFile()}, 128);
};

// The left half is green, but for a red triangle nearer by at its bottom; the right half is blue.
void DrawShapes() {
  glClearColor(0, 0, 1, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glEnable(GL_DEPTH_TEST);
  glBegin(GL_TRIANGLES);
  glColor3f(1, 0, 0);
  glVertex3f(-1, -1, -0.5f);
  glVertex3f(0, -1, -0.5f);
  glVertex3f(-1, 0, -0.5f);
  glEnd();
  glColor3f(0, 1, 0);
  glRectf(-1, -1, 0, 1);
}

int32_t drawn = 0;  // by the next one

void Draw(ZqControl* view) {
  ++drawn;
  ASSERT_TRUE(Zq_BeginGLDrawing(view));
  DrawShapes();
  Zq_EndGLDrawing(view);
}

void ExpectShapes(Dialog& dialog, const FWRect& place) {
  const int32_t bottom = place.bottom - 1, right = place.right - 1;
  EXPECT_EQ(dialog.ColorAt(place.left, bottom), kRed);
  EXPECT_EQ(dialog.ColorAt(place.left, place.top), kGreen);
  EXPECT_EQ(dialog.ColorAt(right, place.top), kBlue);
  EXPECT_EQ(dialog.ColorAt(right, bottom), kBlue);
  const int32_t middleH = (place.left + place.right) / 2, middleV = (place.top + place.bottom) / 2;
  EXPECT_EQ(dialog.ColorAt(middleH - 1, middleV), kGreen);
  EXPECT_EQ(dialog.ColorAt(middleH + 1, middleV), kBlue);
  EXPECT_EQ(dialog.ColorAt(place.left, middleV + 2), kRed);
  EXPECT_EQ(dialog.ColorAt(place.left, middleV - 2), kGreen);

  const uint32_t around = dialog.ColorAt(5, 5);
  EXPECT_EQ(dialog.ColorAt(place.left - 1, middleV), around);
  EXPECT_EQ(dialog.ColorAt(right + 1, middleV), around);
  EXPECT_EQ(dialog.ColorAt(middleH, place.top - 1), around);
  EXPECT_EQ(dialog.ColorAt(middleH, bottom + 1), around);
}

class GLViewTest : public testing::Test {
 protected:
  // Drivers have threads, which a process that was only forked lacks.
  GLViewTest() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

void CheckPlaces() {
  Dialog dialog;
  ZqControl* const view = dialog.View(kFree);
  EXPECT_EQ(Zq_GetControlType(view), kZqOpenGLView);
  EXPECT_EQ(dialog.ColorAt(60, 60), kGrey);
  Draw(view);
  ExpectShapes(dialog, FWRect(20, 30, 100, 90));

  // It goes with the view, drawn again or not.
  for (const ZqRect& place : {ZqRect{10, 20, 90, 80}, ZqRect{10, 20, 110, 90}}) {
    Zq_SetControlBounds(view, &place);
    dialog.Run();
    ExpectShapes(dialog, FWRect(place.left, place.top, place.right, place.bottom));
    Draw(view);
    ExpectShapes(dialog, FWRect(place.left, place.top, place.right, place.bottom));
    GLint viewport[4] = {};
    glGetIntegerv(GL_VIEWPORT, viewport);
    EXPECT_EQ(viewport[2], float(Zq_GetRectWidth(&place)) * FWGetDisplayScale());
    EXPECT_EQ(viewport[3], float(Zq_GetRectHeight(&place)) * FWGetDisplayScale());
  }
}

TEST_F(GLViewTest, ThePictureIsWhereTheViewIsAtAnyScale) {
  for (const float scale : {1.0f, 1.5f, 2.0f}) test_support::AtDisplayScale(scale, CheckPlaces);
}

TEST_F(GLViewTest, OnlyWhatCanBeSeenOfAViewIsDrawn) {
  Dialog dialog;
  const uint32_t around = dialog.ColorAt(5, 5);
  Draw(dialog.View(kOnPage));
  EXPECT_EQ(dialog.ColorAt(145, 75), around);
  Zq_SetCurrentTabPanel(dialog.View(kTabs), 1);
  dialog.Run();
  ExpectShapes(dialog, FWRect(140, 40, 220, 80));
  Zq_SetCurrentTabPanel(dialog.View(kTabs), 0);
  dialog.Run();
  EXPECT_EQ(dialog.ColorAt(145, 75), around);

  Draw(dialog.View(kCut));
  EXPECT_EQ(dialog.ColorAt(50, 140), kGreen);
  EXPECT_EQ(dialog.ColorAt(110, 140), kBlue);
  EXPECT_EQ(dialog.ColorAt(125, 140), around);
  EXPECT_EQ(dialog.ColorAt(50, 195), around);
}

TEST_F(GLViewTest, ThePlugInDrawsWhenTheDialogDoes) {
  Dialog dialog;
  ZqControl* const view = dialog.View(kFree);
  Zq_SetGLDrawFunction(view, Draw);
  drawn = 0;
  const FWRect corner(15, 25, 40, 50);  // all of the new picture is shown, not just what needed it
  dialog.window.InvalRect(&corner);
  dialog.Run();
  EXPECT_EQ(drawn, 1);
  ExpectShapes(dialog, FWRect(20, 30, 100, 90));
  Zq_SetControlDrawImmediate(view, 1);
  Zq_InvalControl(view);
  EXPECT_EQ(drawn, 2);
  ExpectShapes(dialog, FWRect(20, 30, 100, 90));

  ASSERT_TRUE(Zq_BeginGLDrawing(view));  // as from a timer
  glClearColor(1, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  EXPECT_EQ(dialog.ColorAt(60, 60), kBlue);
  Zq_EndGLDrawing(view);
  EXPECT_EQ(dialog.ColorAt(60, 60), kRed);
  EXPECT_EQ(drawn, 2);
}

TEST_F(GLViewTest, ViewsShareWhatWasMadeInOne) {
  Dialog dialog;
  ASSERT_TRUE(Zq_BeginGLDrawing(dialog.View(kFree)));
  const GLuint list = glGenLists(1);
  glNewList(list, GL_COMPILE);
  DrawShapes();
  glEndList();

  // Settings of the plug-in that reading the picture must not depend on, nor change.
  glPixelTransferf(GL_RED_SCALE, 0);
  glPixelStorei(GL_PACK_SKIP_ROWS, 7);
  Zq_EndGLDrawing(dialog.View(kFree));
  GLint skipped = 0;
  glGetIntegerv(GL_PACK_SKIP_ROWS, &skipped);
  EXPECT_EQ(skipped, 7);

  Zq_SetCurrentTabPanel(dialog.View(kTabs), 1);
  ASSERT_TRUE(Zq_BeginGLDrawing(dialog.View(kOnPage)));
  Behind(dialog.View(kFree))->DeleteTree();
  glCallList(list);
  Zq_EndGLDrawing(dialog.View(kOnPage));
  ExpectShapes(dialog, FWRect(140, 40, 220, 80));
}

TEST_F(GLViewTest, APictureOutlivesAnotherViewThatWasDrawnMeanwhile) {
  Dialog dialog;
  ASSERT_TRUE(Zq_BeginGLDrawing(dialog.View(kFree)));
  DrawShapes();
  Draw(dialog.View(kCut));
  Behind(dialog.View(kCut))->DeleteTree();
  Zq_EndGLDrawing(dialog.View(kFree));
  ExpectShapes(dialog, FWRect(20, 30, 100, 90));
}

TEST_F(GLViewTest, WithoutADriverThereIsNoPicture) {
  const auto check = [] {
    const test_support::Variable drivers("__EGL_VENDOR_LIBRARY_FILENAMES", "none");
    Dialog dialog;
    for (int32_t time = 0; time < 2; ++time) {
      EXPECT_EQ(Zq_BeginGLDrawing(dialog.View(kFree)), 0);
      Zq_EndGLDrawing(dialog.View(kFree));
    }
    EXPECT_EQ(dialog.ColorAt(60, 60), kGrey);
  };
  test_support::AtDisplayScale(1, check);  // where no driver has been loaded yet
}

TEST_F(GLViewTest, AViewThatIsTooLargeCanBeMadeSmaller) {
  Dialog dialog;
  ZqControl* const view = dialog.View(kFree);
  for (const ZqRect& place : {ZqRect{-15000, 0, 15000, 15000}, ZqRect{-15000, 0, 20000, 10}}) {
    Zq_SetControlBounds(view, &place);
    EXPECT_EQ(Zq_BeginGLDrawing(view), 0);
  }
  constexpr ZqRect kUsual{20, 30, 100, 90};
  Zq_SetControlBounds(view, &kUsual);
  dialog.Run();
  Draw(view);
  ExpectShapes(dialog, FWRect(20, 30, 100, 90));
}

TEST_F(GLViewTest, AClickIsAHitUnlessThePlugInSaysNo) {
  Dialog dialog;
  static int32_t hits, clicks;
  hits = clicks = 0;
  ZqControl* const view = dialog.View(kFree);
  Zq_SetControlHitFunction(view, [](ZqControl*, ZqContext*) { ++hits; });
  const auto click = [&] {
    FWPoint point{60, 50};
    dialog.window.LocalToGlobal(&point);
    dialog.application.side->Click(FWScalePoint(point));
    dialog.Run();
  };
  click();
  EXPECT_EQ(hits, 1);
  Zq_SetGLClickFunction(view, [](ZqControl*, int32_t, int32_t x, int32_t y) {
    clicks += x == 50 && y == 60;
    return 0;
  });
  click();
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(hits, 1);
}

TEST_F(GLViewTest, PointsBecomePixelsFromTheBottom) {
  const auto check = [] {
    Dialog dialog;
    int32_t x = 20, y = 90;
    Zq_WindowToGL(dialog.Handle(), &x, &y);  // 3 units of frame at the left and below
    EXPECT_EQ(x, 2 * (20 + 3));
    EXPECT_EQ(y, 2 * (200 - 90 + 3));
    Zq_GLToWindow(dialog.Handle(), &x, &y);
    EXPECT_EQ(x, 20);
    EXPECT_EQ(y, 90);
  };
  test_support::AtDisplayScale(2, check);
}

}  // namespace
