/*
 * Prints who uses a microphone on this Mac, and the windows that are open then. It only reads the state of the audio
 * system: it opens no stream, so it needs no permission and lights no indicator. `parseMacMicActivity` reads the output.
 * Properties that older systems lack are looked up by their codes, so the program starts there, too.
 */
#include <ApplicationServices/ApplicationServices.h>
#include <CoreAudio/CoreAudio.h>
#include <stdbool.h>
#include <stdio.h>
#include <stdlib.h>

#define PROCESS_OBJECT_LIST 'prs#'
#define PROCESS_PID 'ppid'
#define PROCESS_BUNDLE_ID 'pbid'
#define PROCESS_IS_RUNNING_INPUT 'piri'
#define PROCESS_IS_RUNNING 'pir?'
#define PROCESS_DEVICES 'pdv#'

#define UNKNOWN (-1)
#define MAX_TEXT 1024

static AudioObjectPropertyAddress address(AudioObjectPropertySelector selector, AudioObjectPropertyScope scope) {
  /* The main element was called the master element before macOS 12. Both are 0. */
  return (AudioObjectPropertyAddress){selector, scope, 0};
}

static bool read_number(AudioObjectID object, AudioObjectPropertySelector selector, UInt32 *value) {
  AudioObjectPropertyAddress where = address(selector, kAudioObjectPropertyScopeGlobal);
  UInt32 size = sizeof *value;
  return AudioObjectGetPropertyData(object, &where, 0, NULL, &size, value) == noErr;
}

/* The caller frees the list. Returns how many there are, or UNKNOWN. */
static int read_objects(AudioObjectID object, AudioObjectPropertyAddress where, AudioObjectID **list) {
  UInt32 size = 0;
  *list = NULL;
  if (AudioObjectGetPropertyDataSize(object, &where, 0, NULL, &size) != noErr) return UNKNOWN;
  if (size == 0) return 0;
  *list = malloc(size);
  if (!*list || AudioObjectGetPropertyData(object, &where, 0, NULL, &size, *list) != noErr) {
    free(*list);
    *list = NULL;
    return UNKNOWN;
  }
  return (int)(size / sizeof **list);
}

/* Text that does not fit is left out. Whatever would end the field or the line becomes a space. */
static void print_text(CFStringRef text) {
  char bytes[MAX_TEXT] = "";
  if (text && !CFStringGetCString(text, bytes, sizeof bytes, kCFStringEncodingUTF8)) bytes[0] = '\0';
  for (char *at = bytes; *at; at++) putchar(*at == '\t' || *at == '\r' || *at == '\n' ? ' ' : *at);
}

static int default_input_state(void) {
  AudioObjectID device = kAudioObjectUnknown;
  UInt32 is_running = 0;
  if (!read_number(kAudioObjectSystemObject, kAudioHardwarePropertyDefaultInputDevice, &device)) return UNKNOWN;
  if (device == kAudioObjectUnknown) return 0;
  if (!read_number(device, kAudioDevicePropertyDeviceIsRunningSomewhere, &is_running)) return UNKNOWN;
  return is_running != 0;
}

/* Browsers, and programs built on one, only report that they run and have an input device. */
static bool uses_input(AudioObjectID process) {
  UInt32 is_running = 0;
  if (read_number(process, PROCESS_IS_RUNNING_INPUT, &is_running) && is_running) return true;
  if (!read_number(process, PROCESS_IS_RUNNING, &is_running) || !is_running) return false;
  AudioObjectID *devices;
  int count = read_objects(process, address(PROCESS_DEVICES, kAudioObjectPropertyScopeInput), &devices);
  free(devices);
  return count > 0;
}

static void print_input(AudioObjectID process) {
  UInt32 pid = 0;
  bool has_pid = read_number(process, PROCESS_PID, &pid);
  CFStringRef bundle = NULL;
  UInt32 size = sizeof bundle;
  AudioObjectPropertyAddress where = address(PROCESS_BUNDLE_ID, kAudioObjectPropertyScopeGlobal);
  if (AudioObjectGetPropertyData(process, &where, 0, NULL, &size, &bundle) != noErr) bundle = NULL;
  printf("input\t%d\t", has_pid ? (int)pid : UNKNOWN);
  print_text(bundle);
  putchar('\n');
  if (bundle) CFRelease(bundle);
}

/* Returns how many processes use a microphone, or UNKNOWN. */
static int print_inputs(void) {
  AudioObjectID *processes;
  AudioObjectPropertyAddress where = address(PROCESS_OBJECT_LIST, kAudioObjectPropertyScopeGlobal);
  int count = read_objects(kAudioObjectSystemObject, where, &processes);
  int inputs = count == UNKNOWN ? UNKNOWN : 0;
  for (int index = 0; index < count; index++) {
    if (!uses_input(processes[index])) continue;
    print_input(processes[index]);
    inputs++;
  }
  free(processes);
  return inputs;
}

/* Without the permission to record the screen the names are missing. Reading them never asks for it. */
static void print_titles(void) {
  CFArrayRef windows = CGWindowListCopyWindowInfo(
      kCGWindowListOptionOnScreenOnly | kCGWindowListExcludeDesktopElements, kCGNullWindowID);
  for (CFIndex index = 0; windows && index < CFArrayGetCount(windows); index++) {
    CFDictionaryRef window = CFArrayGetValueAtIndex(windows, index);
    CFNumberRef layer_number = CFDictionaryGetValue(window, kCGWindowLayer);
    CFNumberRef pid_number = CFDictionaryGetValue(window, kCGWindowOwnerPID);
    CFStringRef name = CFDictionaryGetValue(window, kCGWindowName);
    int layer = UNKNOWN;
    int pid = UNKNOWN;
    if (layer_number) CFNumberGetValue(layer_number, kCFNumberIntType, &layer);
    if (pid_number) CFNumberGetValue(pid_number, kCFNumberIntType, &pid);
    if (layer != 0 || !name || CFStringGetLength(name) == 0) continue;
    printf("title\t%d\t", pid);
    print_text(CFDictionaryGetValue(window, kCGWindowOwnerName));
    putchar('\t');
    print_text(name);
    putchar('\n');
  }
  if (windows) CFRelease(windows);
}

int main(void) {
  AudioObjectPropertyAddress process_list = address(PROCESS_OBJECT_LIST, kAudioObjectPropertyScopeGlobal);
  bool has_process_api = AudioObjectHasProperty(kAudioObjectSystemObject, &process_list);
  int device = default_input_state();
  printf("v1\napi\t%d\ndevice\t", has_process_api);
  if (device == UNKNOWN) printf("-\n");
  else printf("%d\n", device);

  int inputs = has_process_api ? print_inputs() : UNKNOWN;
  if (inputs > 0 || (inputs == UNKNOWN && device == 1)) print_titles();
  return device == UNKNOWN && inputs == UNKNOWN;
}
