/// The editor comes and goes in a host that plays on.

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <fstream>
#include <string>

#include "host/EditorHost.h"
#include "host/Player.h"
#include "tests/Platform/X11Server.h"

namespace {

/// A number from the process's status, such as "VmRSS", in kB, or "Threads".
long status(const std::string& name) {
  std::ifstream file("/proc/self/status");
  for (std::string line; std::getline(file, line);) {
    if (line.starts_with(name + ":")) return std::stol(line.substr(name.size() + 1));
  }
  return -1;
}

size_t countWindows(X11Server& server, xcb_window_t window) {
  xcb_connection_t* const connection = server.connection();
  xcb_query_tree_reply_t* const tree =
      xcb_query_tree_reply(connection, xcb_query_tree(connection, window), nullptr);
  if (!tree) return 0;
  size_t count = 1;
  for (int index = 0; index < xcb_query_tree_children_length(tree); ++index)
    count += countWindows(server, xcb_query_tree_children(tree)[index]);
  free(tree);
  return count;
}

Sound makeTone() {
  Sound sound{44100, {std::vector<float>(44100), std::vector<float>(44100)}};
  for (size_t frame = 0; frame < 44100; ++frame) {
    for (std::vector<float>& channel : sound.channels)
      channel[frame] = 0.5f * std::sin(0.05f * static_cast<float>(frame));
  }
  return sound;
}

}  // namespace

TEST(EditorLife, LeavesNothingBehindWhenItIsOpenedAgainAndAgain) {
  X11Server server;
  BundleClient plugin(TARVO_BUILD_DIR "/Tarvo.bundle", 44100, 2, false);
  const Player player(plugin, makeTone(), {}, 512);
  const auto openOften = [&](int times) {
    for (int time = 0; time < times; ++time) {
      const EditorHost editor(plugin);
      plugin.setValue(3, static_cast<float>(time % 100), kPluginThreadUI);
      plugin.runMainLoop(0.01);
      ASSERT_TRUE(editor.isOpen());
    }
    plugin.runMainLoop(0.2);
  };

  openOften(30);
  [[maybe_unused]] const long memory = status("VmRSS");
  const long threads = status("Threads");
  const size_t windows = countWindows(server, server.root());
  openOften(170);
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they keep what was freed
  EXPECT_LT(status("VmRSS"), memory + 4000);
#endif
  EXPECT_EQ(status("Threads"), threads);
  EXPECT_EQ(countWindows(server, server.root()), windows);
  EXPECT_TRUE(player.isPlaying());
}

TEST(EditorLife, EndsWithTheDisplay) {
  X11Server server;
  BundleClient plugin(TARVO_BUILD_DIR "/Tarvo.bundle", 44100, 2, false);
  const Player player(plugin, makeTone(), {}, 512);
  const EditorHost editor(plugin);
  plugin.runMainLoop(0.1);
  server.kill();
  EXPECT_TRUE(X11Server::until([&] { return !editor.isOpen(); }));
  plugin.runMainLoop(0.1);
  EXPECT_TRUE(player.isPlaying());
}
