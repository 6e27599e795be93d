#!/bin/sh
# Builds the helper on a Mac, for both of its processors, to where the application looks for it.
set -eu
cd "$(dirname "$0")"
target=../../resources/mic-activity
mkdir -p "$target"
clang -Os -Wall -Wextra -Wno-four-char-constants -mmacosx-version-min=13.0 -arch arm64 -arch x86_64 main.c \
  -framework ApplicationServices -framework CoreAudio -o "$target/quorvel-mic-activity"
