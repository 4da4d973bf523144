#pragma once

#include <xcb/xcb.h>

#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "X11Server.h"

/// Another program from which a file is dragged, by the rules that such programs follow. It hands the file
/// out on a thread of its own, since receivers wait for it.
class X11DragSource {
 public:
  X11DragSource(X11Server& server, std::string uriList);
  ~X11DragSource();
  X11DragSource(const X11DragSource&) = delete;
  X11DragSource& operator=(const X11DragSource&) = delete;

  /// Moves the drag over a window of the desktop, and waits for the answer. False when nobody takes drags
  /// there, or nothing would happen.
  bool moveOver(xcb_window_t topLevel, int x, int y);
  /// The same without waiting, over the window from before.
  void passOver(int x, int y);
  /// True when the receiver says that it has taken the file.
  bool drop();

 private:
  void serve();
  void give(const xcb_selection_request_event_t& request);
  xcb_window_t numberAt(xcb_window_t window, const char* property);
  void send(const char* type, std::vector<uint32_t> data);
  /// True when the answer is yes.
  bool isAccepted(const char* type);

  X11Server& m_server;
  const std::string m_uriList;
  xcb_connection_t* m_connection;
  xcb_window_t m_window;
  xcb_window_t m_target = 0;
  xcb_window_t m_receiver = 0;
  std::mutex m_lock;
  /// The second number of each answer, by the kind of answer.
  std::map<xcb_atom_t, uint32_t> m_answers;
  std::thread m_thread;
};
