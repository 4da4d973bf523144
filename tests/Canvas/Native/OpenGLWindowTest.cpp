#include <gtest/gtest.h>

#include <algorithm>

#include "Canvas/UI/Native/NativeOpenGLWindow.h"
#include "tests/Canvas/Native/NativeDesktop.h"
#include "tests/Platform/X11Server.h"

using UI::Rect;

namespace {

constexpr uint32_t kBack = 0xFF102030;
constexpr uint32_t kDrawn = 0xFFFF8000;

template <class Function>
Function* find(const char* name) {
  return reinterpret_cast<Function*>(Platform::OpenGLView::findFunction(name));
}

/// Fills its view with a colour, and writes down what it is told.
class ColourGLWindow : public UI::NativeOpenGLWindow {
 public:
  ColourGLWindow(UI::Frame* frame, UI::Window* parent, const Rect& rect)
      : NativeOpenGLWindow(frame, parent, "OpenGL") {
    setRect(rect);
  }

  uint32_t colour = kDrawn;
  std::string log;
  int samples = -1;
  int viewport[4] = {};

  void drawGL(const Platform::Rect&) override {
    constexpr unsigned kColourBuffer = 0x4000, kSamples = 0x80A9, kViewport = 0x0BA2;
    find<void(unsigned, int*)>("glGetIntegerv")(kSamples, &samples);
    find<void(unsigned, int*)>("glGetIntegerv")(kViewport, viewport);
    const auto part = [&](int shift) { return float(colour >> shift & 0xFF) / 255; };
    find<void(float, float, float, float)>("glClearColor")(part(16), part(8), part(0), 1);
    find<void(unsigned)>("glClear")(kColourBuffer);
    swapBuffers();
  }
  void reshapeGL() override {
    if (log.empty() || log.back() != 'r') log += 'r';
  }
  void prepareGL() override { log += 'p'; }
  void clearGL() override { log += 'c'; }
  void willMakeContextCurrent() override { log += '+'; }
  void didReleaseContext() override { log += '-'; }
};

/// An editor of 200 by 150 in another program's window, with an OpenGL window inside a panel.
class OpenGLWindow : public testing::Test {
 protected:
  X11Server server;
  std::unique_ptr<X11Host> host = std::make_unique<X11Host>(server);
  UI::Canvas canvas{"Test", 1, 0, String(), "UI/Layout", UI::Canvas::Options{}};
  std::unique_ptr<UI::Native::HostWindow> hostWindow;
  RecordingFrame* frame = nullptr;
  UI::Window* panel = nullptr;
  ColourGLWindow* window = nullptr;

  void SetUp() override {
    Platform::DisplayBackend::install(nullptr);
    UI::Native::PlatformSupport::setInstance(std::make_unique<UI::Native::PlatformSupportFactoryCocoa>());
    frame = new RecordingFrame(&canvas);
    frame->setBackgroundColor(kBack);
    hostWindow.reset(UI::Native::PlatformSupport::createHostWindow(&canvas, "Editor", frame, nullptr));
    frame->setViewRect(Rect::fromSize(0, 0, 200, 150));
    open();
    panel = new UI::Window(frame, nullptr, "Panel");
    panel->setRect(Rect::fromSize(10, 20, 150, 100));
    window = new ColourGLWindow(frame, panel, Rect::fromSize(5, 6, 50, 30));
    frame->setDrawingEnabled(true);
  }
  void open() {
    hostWindow->create(nullptr, host->container(), "Title", Rect::fromSize(0, 0, 200, 150), false, true,
                       UI::HostWindowStyle(), false);
    ASSERT_TRUE(hostWindow->getNativeView());
  }
  /// Where the server shows the colour, when that is all of a rectangle and all else is background: "x,y
  /// width x height". "nothing" without the colour.
  std::string shown(uint32_t colour = kDrawn) {
    const auto pixels = server.picture(server.root(), 1280, 800);
    int left = 200, right = -1, top = 150, bottom = -1, count = 0;
    for (int y = 0; y < 150 && !pixels.empty(); ++y) {
      for (int x = 0; x < 200; ++x) {
        const uint32_t pixel = pixels[size_t(y + X11Host::kTop) * 1280 + size_t(x + X11Host::kLeft)];
        if (pixel != colour) {
          if (pixel != kBack)
            return std::to_string(pixel) + " at " + std::to_string(x) + "," + std::to_string(y);
          continue;
        }
        left = std::min(left, x), right = std::max(right, x);
        top = std::min(top, y), bottom = std::max(bottom, y);
        ++count;
      }
    }
    if (!count) return "nothing";
    const int width = right - left + 1, height = bottom - top + 1;
    if (count != width * height) return "a part";
    return std::to_string(left) + "," + std::to_string(top) + " " + std::to_string(width) + "x" +
           std::to_string(height);
  }
  void expectShown(const std::string& place, uint32_t colour = kDrawn) {
    X11Server::until([&] { return shown(colour) == place; });
    EXPECT_EQ(shown(colour), place);
  }
};

TEST_F(OpenGLWindow, ShowsItsPictureWhereItIs) {
  expectShown("15,26 50x30");
  EXPECT_EQ(window->log, "pr");
  window->setRect(Rect::fromSize(20, 10, 70, 45));
  expectShown("30,30 70x45");
  EXPECT_TRUE(std::equal(window->viewport, window->viewport + 4, std::begin({0, 0, 70, 45})));
  panel->setRect(Rect::fromSize(0, 40, 150, 100));
  expectShown("20,50 70x45");
  window->hide();
  expectShown("nothing");
  window->show();
  expectShown("20,50 70x45");
  panel->hide();
  expectShown("nothing");
  window->colour = 0xFF00C0FF;
  panel->show();
  expectShown("20,50 70x45", 0xFF00C0FF);
  delete window;
  expectShown("nothing", 0xFF00C0FF);
}

TEST_F(OpenGLWindow, GetsANewContextWithEachNativeView) {
  expectShown("15,26 50x30");
  window->releaseContext();
  EXPECT_TRUE(window->makeContextCurrent());
  EXPECT_FALSE(window->makeContextCurrent());
  EXPECT_EQ(window->log, "pr-+");
  hostWindow->close();
  EXPECT_EQ(window->log, "pr-+c");
  EXPECT_FALSE(window->makeContextCurrent());
  window->swapBuffers();
  open();
  expectShown("15,26 50x30");
  EXPECT_EQ(window->log, "pr-+cpr");
}

TEST_F(OpenGLWindow, TakesMoreSamplesWhenAsked) {
  expectShown("15,26 50x30");
  EXPECT_EQ(window->samples, 0);
  window->setMultisample(true);
  EXPECT_TRUE(X11Server::until([&] { return window->samples == 4; }));
  expectShown("15,26 50x30");
  EXPECT_EQ(window->log, "prcpr");
  window->setMultisample(true);
  X11Server::settle();
  EXPECT_EQ(window->log, "prcpr");
}

TEST_F(OpenGLWindow, LeavesTheMouseToTheFrame) {
  expectShown("15,26 50x30");
  server.click(X11Host::kLeft + 20, X11Host::kTop + 30, 3);
  X11Server::settle();
  EXPECT_EQ(frame->takeLog(), "3 20,30 4; 4 20,30 4");
  EXPECT_TRUE(hostWindow->isMouseInside());
}

TEST_F(OpenGLWindow, OutlivesHostAndServer) {
  expectShown("15,26 50x30");
  host.reset();
  EXPECT_TRUE(X11Server::until([&] { return !hostWindow->getNativeView(); }));
  EXPECT_EQ(window->log, "prc");
  host = std::make_unique<X11Host>(server);
  open();
  expectShown("15,26 50x30");
  server.kill();
  window->swapBuffers();
  window->setRect(Rect::fromSize(0, 0, 10, 10));
  EXPECT_TRUE(X11Server::until([&] { return !hostWindow->getNativeView(); }));
  EXPECT_FALSE(window->makeContextCurrent());
}

TEST(OpenGLWindowInMemory, HasNoView) {
  EmbeddedEditor editor;
  auto* const window = new ColourGLWindow(editor.frame, nullptr, Rect::fromSize(0, 0, 50, 30));
  editor.desktop.settle();
  EXPECT_FALSE(window->makeContextCurrent());
  window->swapBuffers();
  EXPECT_EQ(window->log, "");
}

}  // namespace
