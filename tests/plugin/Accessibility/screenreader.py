"""What a screen reader does: finds the program on the desktop, reads its tree, operates its controls, hears of
changes, and holds on to what goes. Everything is printed, a line for each element, value and event;
ScreenReaderTest.cpp compares, and closes the editor and opens it again when it is told to.

screenreader.py PROGRAM
"""
import sys
import time

import pyatspi
from gi.repository import Atspi, GLib

PATIENCE = 60  # seconds; only reached when something is broken


def say(*words):
    print(*words, sep=" | ", flush=True)


def wait_for(what, ask):
    end = time.time() + PATIENCE
    while time.time() < end:
        answer = ask()
        if answer:
            return answer
        time.sleep(0.02)
    sys.exit(f"waited in vain for {what}")


def find_program():
    programs = [program for program in pyatspi.Registry.getDesktop(0) if program and program.name == sys.argv[1]]
    return programs[0] if programs and programs[0].childCount else None


def interface(element, ask):
    try:
        return ask(element)
    except NotImplementedError:
        return None


def describe(element):
    number = interface(element, lambda e: e.queryValue())
    state = element.getState()
    words = [element.getRoleName(), element.name]
    if number:
        words.append(f"{Atspi.Value.get_text(element)}: {number.currentValue:g} of "
                     f"{number.minimumValue:g} to {number.maximumValue:g}")
    text = interface(element, lambda e: e.queryText())
    if text:
        words.append(text.getText(0, -1))
    if state.contains(pyatspi.STATE_CHECKABLE):
        words.append("on" if state.contains(pyatspi.STATE_CHECKED) else "off")
    return words


def read(element, found):
    found[element.name] = element
    say("element", *describe(element))
    for child in element:
        read(child, found)


program = wait_for("the program", find_program)
controls = {}
read(program, controls)

# One gesture, and one click.
controls["Dust"].queryValue().currentValue = -7.5
say("set", *describe(controls["Dust"]))
controls["Stereo Switch"].queryAction().doAction(0)
say("pressed", *describe(controls["Stereo Switch"]))

# Typing, and a choice from a list that opens in a window of its own.
controls["Title"].queryEditableText().setTextContents("Grüße")
say("typed", *describe(controls["Title"]))
say("edit")
find_field = lambda: next((element for element in program[0] if element and not element.name), None)
field = wait_for("the text field", find_field)
say("field", *describe(field))
field.queryEditableText().setTextContents("new")
say("enter")
wait_for("its end", lambda: not find_field())
say("field", *describe(controls["Title"]))
controls["Colour"].queryAction().doAction(0)
wait_for("the list", lambda: program.childCount == 2)
items = {}
read(program[1], items)
items["Vinyl"].queryAction().doAction(0)
wait_for("its end", lambda: program.childCount == 1)
say("chosen", *describe(controls["Colour"]))

# Nobody is told of a listener's arrival at once, so these changes are made until they are heard.
heard = set()


def listen(event):
    line = (event.type.split("(")[0], event.source.name)
    if line not in heard:
        heard.add(line)
        say("event", str(line[0]), line[1])
    if len(heard) == 2:
        pyatspi.Registry.stop()


def change(turn=[0]):
    turn[0] += 1
    if turn[0] > 20 * PATIENCE:
        sys.exit("no events")
    controls["Wear"].queryValue().currentValue = 10 + turn[0] % 2
    controls["Warp Depth" if turn[0] % 2 else "Input Gain"].queryComponent().grabFocus()
    return True


pyatspi.Registry.registerEventListener(
    lambda event: event.source.name == "Wear" and listen(event), "object:property-change:accessible-value")
pyatspi.Registry.registerEventListener(
    lambda event: event.detail1 and event.source.name == "Warp Depth" and listen(event),
    "object:state-changed:focused")
GLib.timeout_add(50, change)
pyatspi.Registry.start()

held = controls["Dust"]
say("close")
wait_for("the end of the editor", lambda: program.childCount == 0)
try:
    say("held", held.getRoleName(), held.name)
    held.queryValue().currentValue = 90
except Exception:
    pass  # whatever the answer, it is no crash
say("open")
controls.clear()
wait_for("the next editor", lambda: program.childCount == 1)
say("next", *describe(next(element for element in program[0] if element.name == "Dust")))
