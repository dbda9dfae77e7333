"""Reads a settings file as forgivingly as the controller, which doesn't mind a comment in another encoding."""
from pathlib import Path
from xml.etree import ElementTree


def read_settings(file):
    try:
        return ElementTree.parse(file).getroot()
    except (ElementTree.ParseError, LookupError, ValueError):
        return ElementTree.fromstring(Path(file).read_bytes().decode("utf-8-sig", "backslashreplace"))
