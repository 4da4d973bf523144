/*
 * Checks signals and the object tree, above all what happens when slots, signals or objects are
 * destroyed while they are in use. Most tests append a character to a shared log for each call or
 * destructor, so the final text shows both what ran and in which order. The log is declared first
 * and thus outlives whatever writes to it.
 */
#include "qBBase/Util/Signal.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>

#include "qBBase/Util/Object.h"
#include "tests/Support/AllocationCounter.h"

namespace {

// Deriving from Trackable is what lets a connection end together with the listener.
struct Listener : Trackable {
  explicit Listener(std::string& log) : log(log) {}
  virtual ~Listener() = default;
  virtual void Hear(const char& c) { log += c; }
  std::string& log;
};

struct LoudListener : Listener {
  using Listener::Listener;
  // Shifts a lower-case letter to upper case, so the log tells this override from the base
  // version.
  void Hear(const char& c) override { log += static_cast<char>(c - 'a' + 'A'); }
};

TEST(SignalTest, UnusedSignalCostsOnePointer) {
  // Must exist before the signal, so that an allocation in its constructor would be counted.
  AllocationCounter allocations;
  Signal<int> signal;
  signal(1);
  EXPECT_EQ(allocations.Count(), 0u);
  EXPECT_EQ(sizeof(signal), sizeof(void*));
}

TEST(SignalTest, CallsSlotsInOrderOfConnection) {
  std::string log;
  Signal<const char&> signal;
  Signal<const char&> other;
  LoudListener listener(log);
  signal.connect([&](const char& c) { log += c; });
  // Forwarding takes effect at this place in the order, and also reaches slots that are connected
  // to the target later.
  signal.forwardTo(other);
  // Connected through the base class, yet the virtual call reaches LoudListener, which logs "A".
  signal.connectMember(static_cast<Listener*>(&listener), &Listener::Hear);
  auto connection = signal.connect([&](const char&) { log += '!'; });
  other.connect([&](const char&) { log += '>'; });
  signal('a');
  EXPECT_EQ(log, "a>A!");
  connection.disconnect();
  signal('b');
  EXPECT_EQ(log, "a>A!b>B");
}

TEST(SignalTest, ConnectionsCanBeBlockedAndScoped) {
  Signal<int> signal;
  int sum = 0;
  ScopedConnection connection = signal.connect([&](int n) { sum += n; });
  {
    const ConnectionBlock block(connection.get());
    signal(1);
  }
  signal(10);
  EXPECT_EQ(sum, 10);
  // Assigning ends the former connection. If the adding slot were still there, 3 would be added
  // and taken away again, and the sum would stay 10 instead of becoming 7.
  connection = signal.connect([&](int n) { sum -= n; });
  signal(3);
  EXPECT_EQ(sum, 7);
  EXPECT_TRUE(connection.connected());
  connection = Connection();
  signal(100);
  EXPECT_EQ(sum, 7);
  EXPECT_FALSE(connection.connected());
}

TEST(SignalTest, EverySlotGetsItsOwnCopyOfAValue) {
  std::string log;
  Signal<std::string> signal;
  // Each slot empties its argument on purpose: were the copy shared, the second one would log
  // "gone".
  const auto take = [&](std::string& text) { log += std::exchange(text, "gone"); };
  signal.connect(take);
  signal.connect(take);
  signal("a");
  EXPECT_EQ(log, "aa");
}

TEST(SignalTest, PassesReferencesOn) {
  Signal<const int&, bool&> signal;
  signal.connect([](const int& n, bool& handled) { handled = n == 3; });
  bool handled = false;
  signal(3, handled);
  EXPECT_TRUE(handled);
}

TEST(SignalTest, ConnectionsDieWithTheTrackedObject) {
  std::string log;
  Signal<const char&> signal;
  auto listener = std::make_unique<Listener>(log);
  signal.connectMember(listener.get(), &Listener::Hear);
  // A plain function has no object to follow, so the tracked one is passed along with it.
  signal.connect([&](const char&) { log += '1'; }, listener.get());
  boost::function<void(const char&)> function = [&](const char&) { log += '2'; };
  // Here the object is tied in through the bound arguments alone, and its end must stop this slot
  // too.
  signal.connect(boost::bind(&Trackable::InvokeSlot<decltype(function), const char&>, listener.get(),
                             function, boost::placeholders::_1));
  signal('a');
  EXPECT_EQ(log, "a12");
  listener.reset();
  signal('b');
  EXPECT_EQ(log, "a12");
}

/// Each of these happens in the editor: a close button destroys the window that owns its signal.
TEST(SignalTest, SlotMayDestroyTheOwnerOfTheSignal) {
  std::string log;
  auto owner = std::make_unique<Signal<>>();
  // The slot's closure holds a copy. Reading it after the owner is gone shows that the closure
  // survives until its call returns, and the count of 1 at the end that it is released then.
  auto guard = std::make_shared<int>(1);
  owner->connect([&, guard] {
    owner.reset();
    log += std::to_string(*guard);
  });
  // Must not run, since the signal it belongs to is destroyed by the slot before it.
  owner->connect([&] { log += "late"; });
  (*owner)();
  EXPECT_EQ(log, "1");
  EXPECT_EQ(guard.use_count(), 1);
}

TEST(SignalTest, SlotMayDestroyTrackedObjects) {
  std::string log;
  Signal<const char&> signal;
  auto first = std::make_unique<Listener>(log);
  auto second = std::make_unique<Listener>(log);
  // This slot destroys the very object it is tied to, which also cancels the next slot before its
  // turn.
  signal.connect([&](const char&) { first.reset(); }, first.get());
  signal.connectMember(first.get(), &Listener::Hear);
  signal.connect([&](const char&) { second.reset(); });
  signal.connectMember(second.get(), &Listener::Hear);
  signal.connect([&](const char&) { log += '.'; });
  signal('a');
  EXPECT_EQ(log, ".");
}

TEST(SignalTest, DestroyedTargetOfForwardingIsLeftOut) {
  std::string log;
  Signal<> signal;
  auto target = std::make_unique<Signal<>>();
  target->connect([&] { log += 't'; });
  signal.forwardTo(*target);
  signal();
  // Forwarding must end with its target, otherwise the next emission would reach a destroyed
  // signal.
  target.reset();
  signal();
  EXPECT_EQ(log, "t");
}

TEST(SignalTest, EmptySlotFunctionThrowsAndEndsTheEmission) {
  Signal<> signal;
  int late = 0;
  // An empty function is accepted on connection and fails only when called.
  signal.connect(boost::function<void()>());
  signal.connect([&] { ++late; });
  try {
    signal();
    FAIL();
  } catch (const boost::bad_function_call& e) {
    EXPECT_STREQ(e.what(), "call to empty boost::function");
  }
  EXPECT_EQ(late, 0);
}

struct Node : Object {
  Node(const char* name, std::string& log) : Object(name), log(log) {}
  // Runs before the base destructor, which deletes the children, so a parent's name precedes
  // theirs in the log.
  ~Node() override {
    log += GetName().CStr();
    delete victim;
  }
  std::string& log;
  Object* victim = nullptr;
};

TEST(ObjectTest, DestroysItsChildrenInOrder) {
  std::string log;
  auto root = std::make_unique<Node>("r", log);
  Node other("o", log);
  auto* a = new Node("a", log);
  auto* b = new Node("b", log);
  root->AddChild(a);
  // Adding a child again or adding null changes nothing, and a child that has a parent can't be
  // claimed by another.
  root->AddChild(a);
  root->AddChild(nullptr);
  root->AddChild(b);
  other.AddChild(a);
  root->AddChild(new Node("c", log));
  ASSERT_EQ(root->GetChildren().size(), 3u);
  EXPECT_EQ(a->GetParent(), root.get());
  EXPECT_TRUE(other.GetChildren().empty());
  // A child deleted from outside leaves a null in its place, so the positions of its siblings
  // don't shift.
  delete b;
  ASSERT_EQ(root->GetChildren().size(), 3u);
  EXPECT_EQ(root->GetChildren()[1], nullptr);
  root.reset();
  // "b" was deleted by hand; the root then logs itself before its remaining children "a" and "c".
  EXPECT_EQ(log, "brac");
}

TEST(ObjectTest, ChildMayDestroyItsSiblingWhileTheParentDies) {
  std::string log;
  auto root = std::make_unique<Node>("r", log);
  auto* a = new Node("a", log);
  auto* b = new Node("b", log);
  root->AddChild(a);
  root->AddChild(b);
  // Deleting "a" also deletes "b", which the root has yet to visit and must not delete again.
  a->victim = b;
  root.reset();
  EXPECT_EQ(log, "rab");
}

}  // namespace
