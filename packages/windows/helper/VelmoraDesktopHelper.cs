// Velmora's hands on Windows: reads one JSON request a line from standard input and answers each with one line.
//
// This file is compiled on the user's computer by the compiler of the .NET Framework 4. So it keeps to C# 5, to plain
// ASCII, and to the assemblies that "ensureHelperBuilt" names.
//
// Its classes, in their order:
//   VelmoraDesktopHelper  takes requests and answers them; "Run" lists all there are
//   Problem, Request      a failure with its code, and a request with its parameters
//   Session               whether the screen is locked, what is in front, how long the user has been away
//   Windows               the open windows, and how one comes to the front
//   Reader                the text in a window
//   Monitor, Screen       the monitors and pictures of them
//   Launcher              starts a program and waits for its window
//   Input, KeyNames       types and presses keys, by their names
//   UserWatch             notices the user's hand, at which the typing stops
//   Native                the functions of Windows

using System;
using System.Collections.Generic;
using System.ComponentModel;
using System.Diagnostics;
using System.Drawing;
using System.Drawing.Drawing2D;
using System.Drawing.Imaging;
using System.IO;
using System.Runtime.InteropServices;
using System.Text;
using System.Threading;
using System.Web.Script.Serialization;
using System.Windows.Automation;
using Record = System.Collections.Generic.Dictionary<string, object>;

static class VelmoraDesktopHelper
{
    const string Version = "1.0";

    static readonly Dictionary<string, Request> running = new Dictionary<string, Request>();
    static readonly TextWriter output = new StreamWriter(Console.OpenStandardOutput(), new UTF8Encoding(false));

    static void Main()
    {
        // Before any call about windows: it decides how Windows counts their pixels.
        Native.SeeRealPixels();
        var input = new StreamReader(Console.OpenStandardInput(), new UTF8Encoding(false));
        for (string line = input.ReadLine(); line != null; line = input.ReadLine()) Take(line);
        // Velmora closed the input, or ended. Whatever still runs ends with this process.
        Environment.Exit(0);
    }

    /// Requests run beside each other, so that "cancel" reaches one that is at work.
    static void Take(string line)
    {
        Request request;
        try
        {
            request = new Request((Record)Json().DeserializeObject(line));
        }
        catch (Exception error)
        {
            Console.Error.WriteLine("A line was no request: " + error.Message);
            return;
        }
        if (request.Method == "cancel")
        {
            lock (running)
            {
                Request target;
                if (running.TryGetValue(request.Text("target"), out target)) target.Cancel();
            }
            return;
        }
        lock (running) running[request.Id] = request;
        var thread = new Thread(delegate() { Answer(request); });
        thread.IsBackground = true;
        thread.Start();
    }

    static void Answer(Request request)
    {
        var answer = new Record();
        answer["id"] = request.Id;
        try
        {
            answer["result"] = Run(request);
            answer["ok"] = true;
        }
        catch (Problem problem)
        {
            answer["ok"] = false;
            answer["error"] = problem.Message;
            answer["code"] = problem.Code;
        }
        catch (Exception error)
        {
            answer["ok"] = false;
            answer["error"] = "Windows did not do it: " + error.Message;
            answer["code"] = "failed";
        }
        lock (running) running.Remove(request.Id);
        string line = Json().Serialize(answer);
        lock (output)
        {
            output.Write(line + "\n");
            output.Flush();
        }
    }

    static object Run(Request request)
    {
        switch (request.Method)
        {
            case "ping": return Ping();
            case "session": return Session.Describe();
            case "windows": return Windows.Describe(Windows.Open());
            case "readText": return Reader.Read(request.Window());
            case "screenshot": return Screen.Capture(request.Number("monitor"));
            case "launch": return Launcher.Launch(request);
            case "focus": return Focus(request.Window());
            case "typeText": return Input.Type(request);
            case "keys": return Input.Press(request);
            default: throw new Problem("unknown_method", "The desktop helper does not know \"" + request.Method + "\".");
        }
    }

    static Record Ping()
    {
        var result = new Record();
        result["version"] = Version;
        result["dpiAwareness"] = Native.DpiAwareness();
        result["integrity"] = Native.Integrity(Process.GetCurrentProcess().Id);
        return result;
    }

    static Record Focus(IntPtr window)
    {
        string method;
        var result = new Record();
        result["focused"] = Windows.BringToFront(window, out method);
        result["method"] = method;
        result["window"] = Windows.Describe(window);
        return result;
    }

    static JavaScriptSerializer Json()
    {
        var json = new JavaScriptSerializer();
        // A picture of the screen takes more than the two megabytes that it allows by itself.
        json.MaxJsonLength = int.MaxValue;
        return json;
    }
}

/// A failure with a sentence for the user.
class Problem : Exception
{
    public readonly string Code;

    public Problem(string code, string message) : base(message)
    {
        Code = code;
    }
}

class Request
{
    public readonly string Id;
    public readonly string Method;
    readonly Record parameters;
    volatile bool cancelled;

    public Request(Record line)
    {
        Id = Convert.ToString(line["id"]);
        Method = (string)line["method"];
        parameters = line.ContainsKey("params") ? line["params"] as Record : null;
    }

    public bool Cancelled { get { return cancelled; } }

    public void Cancel()
    {
        cancelled = true;
    }

    /// Null when it is missing.
    public string Text(string name)
    {
        object value = Value(name);
        return value == null ? null : Convert.ToString(value);
    }

    public int? Number(string name)
    {
        object value = Value(name);
        return value == null ? (int?)null : Convert.ToInt32(value);
    }

    public List<string> Texts(string name)
    {
        var texts = new List<string>();
        var list = Value(name) as System.Collections.IEnumerable;
        if (list != null) foreach (object text in list) texts.Add(Convert.ToString(text));
        return texts;
    }

    public IntPtr Window()
    {
        long handle;
        if (!long.TryParse(Text("hwnd"), out handle) || !Native.IsWindow(new IntPtr(handle)))
            throw new Problem("no_window", "This window is no longer open. List the windows again.");
        return new IntPtr(handle);
    }

    object Value(string name)
    {
        object value;
        return parameters != null && parameters.TryGetValue(name, out value) ? value : null;
    }
}

static class Session
{
    const int Locked = 0;
    const int Unlocked = 1;

    public static Record Describe()
    {
        var result = new Record();
        IntPtr front = Native.GetForegroundWindow();
        result["locked"] = IsLocked();
        result["foreground"] = front == IntPtr.Zero ? null : Windows.Describe(front);
        result["spokenTitle"] = Windows.SpokenTitle(front);
        result["idleMs"] = Native.IdleMs();
        var monitors = new List<object>();
        foreach (Monitor monitor in Screen.Monitors()) monitors.Add(monitor.Describe(monitors.Count));
        result["monitors"] = monitors;
        return result;
    }

    public static bool IsLocked()
    {
        int flags = Native.SessionFlags();
        if (flags == Locked || flags == Unlocked) return flags == Locked;
        // Some sessions don't tell. While one is locked, its programs can't reach the desktop that takes the input.
        return !Native.HasInputDesktop();
    }
}

static class Windows
{
    const int ToolWindow = 0x80;
    const int AppWindow = 0x40000;
    const uint Owner = 4;
    const int Restore = 9;
    const int ClientArea = -4;
    const ushort MenuKey = 0x12;
    /// Stands for no key. Between the presses it keeps the menu key from opening a menu.
    const ushort NoKey = 0xe8;

    /// What the user can turn to, the front window first.
    public static List<IntPtr> Open()
    {
        var found = new List<IntPtr>();
        Native.EnumWindows(delegate(IntPtr window, IntPtr data)
        {
            if (IsOrdinary(window)) found.Add(window);
            return true;
        }, IntPtr.Zero);
        return found;
    }

    static bool IsOrdinary(IntPtr window)
    {
        if (!Native.IsWindowVisible(window) || Native.IsCloaked(window) || Title(window).Length == 0) return false;
        int style = Native.ExtendedStyle(window);
        if ((style & AppWindow) != 0) return true;
        if ((style & ToolWindow) != 0 || ClassName(window) == "Progman") return false;
        IntPtr owner = Native.GetWindow(window, Owner);
        // A dialog that has to be answered before its program goes on is not in the taskbar.
        return owner == IntPtr.Zero || !Native.IsWindowEnabled(owner);
    }

    public static List<object> Describe(List<IntPtr> windows)
    {
        var records = new List<object>();
        foreach (IntPtr window in windows) records.Add(Describe(window));
        return records;
    }

    public static Record Describe(IntPtr window)
    {
        var record = new Record();
        record["hwnd"] = window.ToInt64().ToString();
        string program = ProgramOf(window);
        if (program != null) record["processName"] = program;
        record["title"] = Title(window);
        record["className"] = ClassName(window);
        IntPtr focus = Native.FocusIn(window);
        if (focus != IntPtr.Zero) record["focusClass"] = ClassName(focus);
        record["minimized"] = Native.IsIconic(window);
        return record;
    }

    public static string Title(IntPtr window)
    {
        var text = new StringBuilder(1024);
        Native.GetWindowText(window, text, text.Capacity);
        return text.ToString();
    }

    /// What Chrome and its relatives tell screen readers: only there do they say that a window is private.
    public static string SpokenTitle(IntPtr window)
    {
        if (!ClassName(window).StartsWith("Chrome_WidgetWin") || Native.IsHungAppWindow(window)) return null;
        try
        {
            Native.IAccessible accessible;
            Guid kind = typeof(Native.IAccessible).GUID;
            int failure = Native.AccessibleObjectFromWindow(window, ClientArea, ref kind, out accessible);
            return failure == 0 ? accessible.get_accName(0) : null;
        }
        catch (Exception)
        {
            return null;
        }
    }

    public static string ClassName(IntPtr window)
    {
        var text = new StringBuilder(256);
        Native.GetClassName(window, text, text.Capacity);
        return text.ToString();
    }

    public static int ProcessOf(IntPtr window)
    {
        int process;
        Native.GetWindowThreadProcessId(window, out process);
        if (ClassName(window) != "ApplicationFrameWindow") return process;
        // Apps from the store sit in a frame that one program of Windows draws for all of them.
        int inner = process;
        Native.EnumChildWindows(window, delegate(IntPtr child, IntPtr data)
        {
            int owner;
            Native.GetWindowThreadProcessId(child, out owner);
            if (owner != process) inner = owner;
            return inner == process;
        }, IntPtr.Zero);
        return inner;
    }

    /// The file name of its program in small letters, as the user's permissions name programs. Null when it isn't told.
    public static string ProgramOf(IntPtr window)
    {
        string path = Native.ProgramPath(ProcessOf(window));
        return path == null ? null : Path.GetFileName(path).ToLowerInvariant();
    }

    public static bool BringToFront(IntPtr window, out string method)
    {
        method = "direct";
        if (Native.IsIconic(window)) Native.ShowWindowAsync(window, Restore);
        Native.SetForegroundWindow(window);
        if (ComesToFront(window)) return true;
        // Windows gives the front away more easily while the menu key is down.
        method = "menu key";
        Input.Send(Input.Key(MenuKey, true), Input.Key(NoKey, true), Input.Key(NoKey, false));
        Native.SetForegroundWindow(window);
        Input.Send(Input.Key(MenuKey, false));
        return ComesToFront(window);
    }

    static bool ComesToFront(IntPtr window)
    {
        for (int looks = 0; looks < 10; looks++)
        {
            if (IsInFront(window)) return true;
            Thread.Sleep(30);
        }
        return false;
    }

    public static bool IsInFront(IntPtr window)
    {
        IntPtr front = Native.GetForegroundWindow();
        return front != IntPtr.Zero && (front == window || front == Native.GetAncestor(window, 2));
    }
}

static class Reader
{
    const int MaxText = 500000;
    const int PasswordStyle = 0x20;

    public static Record Read(IntPtr window)
    {
        var result = new Record();
        result["windowTitle"] = Windows.Title(window);
        string tab = SelectedTab(window);
        if (tab != null) result["selectedTab"] = tab;
        string text = TextOfEditor(window) ?? TextByAutomation(window) ?? TextOfDialog(window);
        if (text == null)
            throw new Problem("no_text", "This window shows no text that can be read. Take a screenshot instead.");
        result["text"] = text.Length > MaxText ? text.Substring(0, MaxText) : text;
        return result;
    }

    /// The largest visible edit control counts as the document.
    static string TextOfEditor(IntPtr window)
    {
        IntPtr best = IntPtr.Zero;
        long area = 0;
        var look = new Native.WindowCallback(delegate(IntPtr child, IntPtr data)
        {
            if (!IsEditor(child) || !Native.IsWindowVisible(child)) return true;
            Native.Area place;
            Native.GetWindowRect(child, out place);
            long size = (long)(place.Right - place.Left) * (place.Bottom - place.Top);
            if (best == IntPtr.Zero || size > area)
            {
                best = child;
                area = size;
            }
            return true;
        });
        look(window, IntPtr.Zero);
        Native.EnumChildWindows(window, look, IntPtr.Zero);
        return best == IntPtr.Zero ? null : Native.TextOf(best, MaxText);
    }

    static bool IsEditor(IntPtr window)
    {
        string name = Windows.ClassName(window).ToLowerInvariant();
        return (name == "edit" || name.StartsWith("richedit")) && (Native.Style(window) & PasswordStyle) == 0;
    }

    /// Reads what other programs, such as browsers, tell screen readers.
    static string TextByAutomation(IntPtr window)
    {
        AutomationElement root = AutomationElement.FromHandle(window);
        foreach (ControlType type in new[] { ControlType.Document, ControlType.Edit })
            foreach (AutomationElement element in Find(root, type))
            {
                object pattern;
                if (element.Current.IsPassword) continue;
                if (element.TryGetCurrentPattern(TextPattern.Pattern, out pattern))
                    return ((TextPattern)pattern).DocumentRange.GetText(MaxText);
                if (element.TryGetCurrentPattern(ValuePattern.Pattern, out pattern))
                    return ((ValuePattern)pattern).Current.Value;
            }
        return null;
    }

    /// What a dialog says, and the buttons that answer it with the keys that press them: "&Yes" takes Alt and Y.
    static string TextOfDialog(IntPtr window)
    {
        if (Windows.ClassName(window) != "#32770") return null;
        var texts = new List<string>();
        var buttons = new List<string>();
        Native.EnumChildWindows(window, delegate(IntPtr child, IntPtr data)
        {
            string kind = Windows.ClassName(child).ToLowerInvariant();
            if (!Native.IsWindowVisible(child) || (kind != "static" && kind != "button")) return true;
            string text = Native.TextOf(child, MaxText);
            if (string.IsNullOrEmpty(text)) return true;
            if (kind == "static") texts.Add(text);
            else buttons.Add("[" + text + "]");
            return true;
        }, IntPtr.Zero);
        texts.AddRange(buttons);
        return texts.Count == 0 ? null : string.Join("\n", texts);
    }

    static string SelectedTab(IntPtr window)
    {
        try
        {
            foreach (AutomationElement tab in Find(AutomationElement.FromHandle(window), ControlType.TabItem))
            {
                object pattern;
                if (tab.TryGetCurrentPattern(SelectionItemPattern.Pattern, out pattern)
                    && ((SelectionItemPattern)pattern).Current.IsSelected) return tab.Current.Name;
            }
        }
        catch (Exception)
        {
            // A window that answers no such questions has no tabs to tell of.
        }
        return null;
    }

    static AutomationElementCollection Find(AutomationElement root, ControlType type)
    {
        return root.FindAll(TreeScope.Subtree, new PropertyCondition(AutomationElement.ControlTypeProperty, type));
    }
}

class Monitor
{
    public Rectangle Place;
    public bool Primary;

    public Record Describe(int index)
    {
        var record = new Record();
        record["index"] = index;
        record["primary"] = Primary;
        record["x"] = Place.X;
        record["y"] = Place.Y;
        record["width"] = Place.Width;
        record["height"] = Place.Height;
        return record;
    }
}

static class Screen
{
    /// Larger pictures cost the model more and show it nothing more.
    const int MaxEdge = 1568;
    const int Hide = 0;
    const int ShowWithoutFocus = 8;

    public static List<Monitor> Monitors()
    {
        var monitors = new List<Monitor>();
        Native.EnumDisplayMonitors(IntPtr.Zero, IntPtr.Zero, delegate(IntPtr handle, IntPtr device, IntPtr area, IntPtr data)
        {
            var info = new Native.MonitorInfo();
            info.Size = Marshal.SizeOf(info);
            if (!Native.GetMonitorInfo(handle, ref info)) return true;
            var monitor = new Monitor();
            monitor.Place = Rectangle.FromLTRB(info.Whole.Left, info.Whole.Top, info.Whole.Right, info.Whole.Bottom);
            monitor.Primary = (info.Flags & 1) != 0;
            monitors.Add(monitor);
            return true;
        }, IntPtr.Zero);
        return monitors;
    }

    public static Record Capture(int? wanted)
    {
        if (Session.IsLocked()) throw new Problem("screen_locked", "The screen is locked, so it cannot be captured.");
        List<Monitor> monitors = Monitors();
        int index = wanted ?? Math.Max(0, monitors.FindIndex(delegate(Monitor monitor) { return monitor.Primary; }));
        if (index < 0 || index >= monitors.Count)
            throw new Problem("no_monitor", "There is no monitor " + index + ". This computer has " + monitors.Count + ", counted from 0.");
        Rectangle place = monitors[index].Place;
        double scale = Math.Min(1.0, (double)MaxEdge / Math.Max(place.Width, place.Height));
        var sent = new Size((int)Math.Round(place.Width * scale), (int)Math.Round(place.Height * scale));

        var frame = new Record();
        frame["width"] = place.Width;
        frame["height"] = place.Height;
        frame["sentWidth"] = sent.Width;
        frame["sentHeight"] = sent.Height;
        var result = new Record();
        result["monitor"] = index;
        result["frame"] = frame;
        using (Bitmap whole = Copy(place))
        using (var small = new Bitmap(sent.Width, sent.Height, PixelFormat.Format24bppRgb))
        using (Graphics canvas = Graphics.FromImage(small))
        using (var png = new MemoryStream())
        {
            canvas.InterpolationMode = InterpolationMode.HighQualityBicubic;
            canvas.PixelOffsetMode = PixelOffsetMode.HighQuality;
            canvas.DrawImage(whole, new Rectangle(Point.Empty, sent));
            small.Save(png, ImageFormat.Png);
            result["pngBase64"] = Convert.ToBase64String(png.ToArray());
        }
        return result;
    }

    /// Velmora's own strip above the windows would hide from the model what lies below.
    static Bitmap Copy(Rectangle place)
    {
        var strips = new List<IntPtr>();
        Native.EnumWindows(delegate(IntPtr window, IntPtr data)
        {
            if (Native.GetProp(window, "VelmoraStrip") != IntPtr.Zero && Native.IsWindowVisible(window)) strips.Add(window);
            return true;
        }, IntPtr.Zero);
        var picture = new Bitmap(place.Width, place.Height, PixelFormat.Format24bppRgb);
        try
        {
            foreach (IntPtr strip in strips) Native.ShowWindow(strip, Hide);
            if (strips.Count > 0) Native.AwaitNextPicture();
            using (Graphics canvas = Graphics.FromImage(picture))
                canvas.CopyFromScreen(place.Location, Point.Empty, place.Size);
        }
        finally
        {
            foreach (IntPtr strip in strips) Native.ShowWindow(strip, ShowWithoutFocus);
        }
        return picture;
    }
}

static class Launcher
{
    const int TitleWaitMs = 25000;
    const int AnyWindowWaitMs = 5000;

    public static Record Launch(Request request)
    {
        string path = ProgramAt(request.Text("path") ?? "");
        string title = request.Text("waitTitleContains");
        List<IntPtr> before = Windows.Open();
        var start = new ProcessStartInfo(path, CommandLine(request.Texts("args")));
        // As from the Start menu: it can ask for administrator rights, and gets none of this program's pipes.
        start.UseShellExecute = true;
        start.WorkingDirectory = Path.GetDirectoryName(path);
        using (Process process = Start(start))
        {
            var result = new Record();
            IntPtr window = Await(request, path, title, before);
            if (window == IntPtr.Zero) return result;
            string method;
            Windows.BringToFront(window, out method);
            result["window"] = Windows.Describe(window);
            return result;
        }
    }

    static Process Start(ProcessStartInfo start)
    {
        try
        {
            return Process.Start(start);
        }
        catch (Win32Exception error)
        {
            throw new Problem("not_started", "\"" + start.FileName + "\" could not be started: " + error.Message);
        }
    }

    /// A bare name would be looked for in folders that any program can write to. Only Notepad has one, for blank notes.
    static string ProgramAt(string path)
    {
        if (path.Equals("notepad.exe", StringComparison.OrdinalIgnoreCase))
            return Path.Combine(Environment.SystemDirectory, "notepad.exe");
        bool hasDrive = path.Length > 3 && char.IsLetter(path[0]) && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
        if (!hasDrive && !path.StartsWith(@"\\"))
            throw new Problem("not_absolute", "Give the full path of the program, such as C:\\Windows\\System32\\calc.exe.");
        string kind = Path.GetExtension(path).ToLowerInvariant();
        if (kind != ".exe" && kind != ".com")
            throw new Problem("no_program", "Only programs whose names end in .exe or .com can be started.");
        if (!File.Exists(path)) throw new Problem("not_found", "There is no program at \"" + path + "\".");
        return Path.GetFullPath(path);
    }

    static IntPtr Await(Request request, string path, string title, List<IntPtr> before)
    {
        string program = Path.GetFileName(path).ToLowerInvariant();
        Stopwatch clock = Stopwatch.StartNew();
        while (!request.Cancelled && clock.ElapsedMilliseconds < (title == null ? AnyWindowWaitMs : TitleWaitMs))
        {
            IntPtr known = IntPtr.Zero;
            foreach (IntPtr window in Windows.Open())
            {
                bool fits = title == null
                    ? Windows.ProgramOf(window) == program
                    : Windows.Title(window).IndexOf(title, StringComparison.OrdinalIgnoreCase) >= 0;
                if (fits && !before.Contains(window)) return window;
                if (fits && known == IntPtr.Zero) known = window;
            }
            // A program that runs already may show what it was given in the window that it has.
            if (known != IntPtr.Zero && clock.ElapsedMilliseconds > 2000) return known;
            Thread.Sleep(100);
        }
        return IntPtr.Zero;
    }

    /// Quotes arguments so that programs take them apart again as they were.
    static string CommandLine(List<string> arguments)
    {
        var line = new StringBuilder();
        foreach (string argument in arguments)
        {
            if (line.Length > 0) line.Append(' ');
            line.Append('"');
            int slashes = 0;
            foreach (char letter in argument)
            {
                if (letter == '"') line.Append('\\', slashes + 1);
                slashes = letter == '\\' ? slashes + 1 : 0;
                line.Append(letter);
            }
            line.Append('\\', slashes).Append('"');
        }
        return line.ToString();
    }
}

static class Input
{
    const uint Unicode = 4;
    const uint Released = 2;
    const uint Extended = 1;
    const ushort Enter = 0x0d;
    const ushort Tab = 0x09;
    /// Few enough that the user's hand on the mouse stops the typing at once.
    const int PieceLength = 8;
    const int PauseMs = 10;
    const int LookMs = 50;
    const int MaxStill = 10;
    const int FocusWaitMs = 2000;

    static readonly object hands = new object();

    public static Record Type(Request request)
    {
        string text = request.Text("text") ?? "";
        lock (hands)
            using (var user = new UserWatch())
            {
                int typed = 0;
                IntPtr window = request.Window();
                string reason = Prepare(window, request);
                IntPtr control = Native.FocusIn(window);
                int before = Native.TextLength(control);
                while (reason == null && typed < text.Length)
                {
                    int end = Math.Min(typed + PieceLength, text.Length);
                    // Both halves of a character, and both of a line break, belong together.
                    if (end < text.Length && (char.IsHighSurrogate(text[end - 1]) || text[end - 1] == '\r')) end++;
                    reason = Obstacle(window, request, user);
                    if (reason != null) break;
                    if (!Send(KeysFor(text, typed, end))) reason = "refused";
                    else typed = end;
                    Thread.Sleep(PauseMs);
                }
                if (typed > 0) AwaitTaken(control, before + typed);
                return Outcome("completed", reason, typed);
            }
    }

    /// A busy program takes its keys later than they are sent, and the text is read back right after.
    static void AwaitTaken(IntPtr control, int wanted)
    {
        int before = -1;
        for (int still = 0; still < MaxStill; still++)
        {
            int length = Native.TextLength(control);
            if (length >= wanted) return;
            if (length != before) still = 0;
            before = length;
            Thread.Sleep(LookMs);
        }
    }

    public static Record Press(Request request)
    {
        var down = new List<Native.Input>();
        var up = new List<Native.Input>();
        List<string> names = request.Texts("keys").ConvertAll(delegate(string name) { return name.ToLowerInvariant(); });
        foreach (string name in names)
        {
            ushort key;
            if (!KeyNames.All.TryGetValue(name, out key))
                return Outcome("sent", "unknown_key", 0, "There is no key named \"" + name + "\". Use " + KeyNames.Examples);
            down.Add(Key(key, true));
            up.Insert(0, Key(key, false));
        }
        if (down.Count == 0) return Outcome("sent", "unknown_key", 0, "No key was given");
        // It does what the Windows key does, which the user has to approve.
        if (names.Contains("ctrl") && names.Contains("esc") && !names.Contains("shift"))
            return Outcome("sent", "start_menu", 0, "Ctrl and Esc open the Start menu. Use \"win\" for that");
        down.AddRange(up);
        lock (hands)
            using (var user = new UserWatch())
            {
                IntPtr window = request.Window();
                string reason = Prepare(window, request) ?? Obstacle(window, request, user);
                if (reason == null && !Send(down.ToArray())) reason = "refused";
                return Outcome("sent", reason, 0);
            }
    }

    static Record Outcome(string done, string reason, int typed, params string[] problems)
    {
        var result = new Record();
        result[done] = reason == null;
        result["typed"] = typed;
        if (reason == null) return result;
        result["reason"] = reason;
        string known;
        if (problems.Length == 0 && Reasons.TryGetValue(reason, out known)) problems = new[] { known };
        result["problems"] = problems;
        return result;
    }

    static readonly Dictionary<string, string> Reasons = new Dictionary<string, string>
    {
        { "user_took_control", "the user moved the mouse or typed" },
        { "screen_locked", "the screen is locked" },
        { "other_program", "the window now belongs to another program" },
        { "administrator", "the window belongs to a program that runs as administrator, which takes no input from Velmora" },
        { "dialog_open", "a dialog of its program has to be answered first. List the windows to find it" },
        { "not_in_front", "the window could not be brought to the front" },
        { "no_focus", "nothing in the window takes text. Click into its text area first" },
        { "lost_front", "another window came to the front" },
        { "held_keys", "Ctrl, Alt, Shift or the Windows key is held down" },
        { "refused", "Windows took no input. A question of Windows itself may be open" },
        { "cancelled", "it was stopped" },
    };

    /// Gets the window ready for input; null when it is.
    static string Prepare(IntPtr window, Request request)
    {
        if (Session.IsLocked()) return "screen_locked";
        string program = request.Text("expectProcess");
        if (program != null && !program.Equals(Windows.ProgramOf(window), StringComparison.OrdinalIgnoreCase))
            return "other_program";
        int? theirs = Native.Integrity(Windows.ProcessOf(window));
        if (theirs == null || theirs > Native.Integrity(Process.GetCurrentProcess().Id)) return "administrator";
        if (!Native.IsWindowEnabled(window)) return "dialog_open";
        string method;
        if (!Windows.IsInFront(window) && !Windows.BringToFront(window, out method)) return "not_in_front";
        return AwaitFocus(window, request.Text("expectFocusClass")) ? null : "no_focus";
    }

    /// A window that has just come to the front gives the focus to one of its controls a moment later.
    static bool AwaitFocus(IntPtr window, string className)
    {
        Stopwatch clock = Stopwatch.StartNew();
        do
        {
            IntPtr focus = Native.FocusIn(window);
            if (focus != IntPtr.Zero
                && (className == null || className.Equals(Windows.ClassName(focus), StringComparison.OrdinalIgnoreCase)))
                return true;
            Thread.Sleep(30);
        }
        while (clock.ElapsedMilliseconds < FocusWaitMs);
        return false;
    }

    /// What speaks against the next key; null when nothing does.
    static string Obstacle(IntPtr window, Request request, UserWatch user)
    {
        if (user.Acted) return "user_took_control";
        if (request.Cancelled) return "cancelled";
        if (Session.IsLocked()) return "screen_locked";
        if (!Windows.IsInFront(window)) return "lost_front";
        return UserWatch.HoldsModifier() ? "held_keys" : null;
    }

    static Native.Input[] KeysFor(string text, int from, int to)
    {
        var keys = new List<Native.Input>();
        for (int at = from; at < to; at++)
        {
            char letter = text[at];
            if (letter == '\n' && at > 0 && text[at - 1] == '\r') continue;
            if (letter == '\r' || letter == '\n' || letter == '\t')
            {
                ushort key = letter == '\t' ? Tab : Enter;
                keys.Add(Key(key, true));
                keys.Add(Key(key, false));
            }
            else
            {
                keys.Add(Native.Input.Of(0, letter, Unicode));
                keys.Add(Native.Input.Of(0, letter, Unicode | Released));
            }
        }
        return keys.ToArray();
    }

    public static Native.Input Key(ushort key, bool down)
    {
        uint flags = (down ? 0 : Released) | (KeyNames.IsExtended(key) ? Extended : 0);
        return Native.Input.Of(key, (ushort)Native.MapVirtualKey(key, 0), flags);
    }

    public static bool Send(params Native.Input[] keys)
    {
        return Native.SendInput(keys.Length, keys, Marshal.SizeOf(typeof(Native.Input))) == keys.Length;
    }
}

/// Exactly one name a key, and compared as it stands: what the user approved must be what is pressed.
static class KeyNames
{
    public const string Examples = "a letter, a digit, f1 to f12, ctrl, alt, shift, win, enter, esc, tab, space, backspace, "
        + "delete, insert, home, end, pageup, pagedown, up, down, left or right";

    public static readonly Dictionary<string, ushort> All = Make();

    static Dictionary<string, ushort> Make()
    {
        var names = new Dictionary<string, ushort>
        {
            { "backspace", 0x08 }, { "tab", 0x09 }, { "enter", 0x0d }, { "shift", 0x10 }, { "ctrl", 0x11 }, { "alt", 0x12 },
            { "esc", 0x1b }, { "space", 0x20 }, { "pageup", 0x21 }, { "pagedown", 0x22 }, { "end", 0x23 }, { "home", 0x24 },
            { "left", 0x25 }, { "up", 0x26 }, { "right", 0x27 }, { "down", 0x28 }, { "insert", 0x2d }, { "delete", 0x2e },
            { "win", 0x5b },
            { ";", 0xba }, { "=", 0xbb }, { ",", 0xbc }, { "-", 0xbd }, { ".", 0xbe }, { "/", 0xbf }, { "`", 0xc0 },
            { "[", 0xdb }, { "\\", 0xdc }, { "]", 0xdd }, { "'", 0xde },
        };
        for (char letter = 'a'; letter <= 'z'; letter++) names[letter.ToString()] = char.ToUpperInvariant(letter);
        for (char digit = '0'; digit <= '9'; digit++) names[digit.ToString()] = digit;
        for (int number = 1; number <= 12; number++) names["f" + number] = (ushort)(0x6f + number);
        return names;
    }

    /// Keys that the number pad has, too, are marked as the ones beside it.
    public static bool IsExtended(ushort key)
    {
        return (key >= 0x21 && key <= 0x28) || key == 0x2d || key == 0x2e || key == 0x5b;
    }
}

/// Notices the user's hand on mouse and keyboard. Windows marks what programs send, and that is passed over.
class UserWatch : IDisposable
{
    const int Keyboard = 13;
    const int Mouse = 14;
    const int MouseMove = 0x200;
    const int Quit = 0x12;
    const uint KeyInjected = 0x10;
    const uint MouseInjected = 1;
    /// A table that shakes moves the mouse a little, too.
    const int Tremble = 4;

    readonly ManualResetEvent watching = new ManualResetEvent(false);
    readonly Native.HookCallback onKey;
    readonly Native.HookCallback onMouse;
    Native.Spot start;
    int thread;
    volatile bool acted;

    public UserWatch()
    {
        onKey = HearKey;
        onMouse = HearMouse;
        Native.GetCursorPos(out start);
        var loop = new Thread(Watch);
        loop.IsBackground = true;
        loop.Start();
        watching.WaitOne(2000);
    }

    public bool Acted { get { return acted; } }

    public void Dispose()
    {
        Native.PostThreadMessage(thread, Quit, IntPtr.Zero, IntPtr.Zero);
    }

    public static bool HoldsModifier()
    {
        foreach (int key in new[] { 0x10, 0x11, 0x12, 0x5b, 0x5c }) if (Native.GetAsyncKeyState(key) < 0) return true;
        return false;
    }

    /// Windows calls the watchers from a thread that takes messages.
    void Watch()
    {
        thread = Native.GetCurrentThreadId();
        IntPtr module = Native.GetModuleHandle(null);
        IntPtr keys = Native.SetWindowsHookEx(Keyboard, onKey, module, 0);
        IntPtr mouse = Native.SetWindowsHookEx(Mouse, onMouse, module, 0);
        watching.Set();
        Native.Message message;
        while (Native.GetMessage(out message, IntPtr.Zero, 0, 0) > 0) { }
        Native.UnhookWindowsHookEx(keys);
        Native.UnhookWindowsHookEx(mouse);
    }

    IntPtr HearKey(int code, IntPtr kind, IntPtr data)
    {
        // The key, its place and its flags.
        if (code >= 0 && ((uint)Marshal.ReadInt32(data, 8) & KeyInjected) == 0) acted = true;
        return Native.CallNextHookEx(IntPtr.Zero, code, kind, data);
    }

    IntPtr HearMouse(int code, IntPtr kind, IntPtr data)
    {
        // The place, the wheel and the flags.
        if (code >= 0 && ((uint)Marshal.ReadInt32(data, 12) & MouseInjected) == 0)
        {
            int moved = Math.Abs(Marshal.ReadInt32(data, 0) - start.X) + Math.Abs(Marshal.ReadInt32(data, 4) - start.Y);
            if (kind.ToInt32() != MouseMove || moved > Tremble) acted = true;
        }
        return Native.CallNextHookEx(IntPtr.Zero, code, kind, data);
    }
}

/// The functions of Windows, and the few that need more than one call.
static class Native
{
    const int SkipHung = 2;
    const int AnswerMs = 5000;

    /// As far as it is used here.
    [ComImport, Guid("618736e0-3c3d-11cf-810c-00aa00389b71"), InterfaceType(ComInterfaceType.InterfaceIsDual)]
    public interface IAccessible
    {
        [return: MarshalAs(UnmanagedType.IDispatch)] object get_accParent();
        int get_accChildCount();
        [return: MarshalAs(UnmanagedType.IDispatch)] object get_accChild(object child);
        string get_accName(object child);
    }

    public static void SeeRealPixels()
    {
        try
        {
            if (SetProcessDpiAwarenessContext(new IntPtr(-4))) return;
        }
        catch (EntryPointNotFoundException)
        {
            // Windows before 2017 knows only the next one.
        }
        SetProcessDpiAwareness(2);
    }

    public static int DpiAwareness()
    {
        int awareness;
        return GetProcessDpiAwareness(IntPtr.Zero, out awareness) == 0 ? awareness : 0;
    }

    /// How much Windows trusts a process; null when it may not be asked, as for one that is trusted more.
    public static int? Integrity(int process)
    {
        const int limitedQuestions = 0x1000, tokenQuestions = 8, integrityLevel = 25;
        IntPtr handle = OpenProcess(limitedQuestions, false, process);
        IntPtr token = IntPtr.Zero;
        IntPtr label = Marshal.AllocHGlobal(256);
        try
        {
            int size;
            if (handle == IntPtr.Zero || !OpenProcessToken(handle, tokenQuestions, out token)) return null;
            if (!GetTokenInformation(token, integrityLevel, label, 256, out size)) return null;
            IntPtr sid = Marshal.ReadIntPtr(label);
            int parts = Marshal.ReadByte(sid, 1);
            return Marshal.ReadInt32(sid, 8 + 4 * (parts - 1));
        }
        finally
        {
            Marshal.FreeHGlobal(label);
            if (token != IntPtr.Zero) CloseHandle(token);
            if (handle != IntPtr.Zero) CloseHandle(handle);
        }
    }

    public static string ProgramPath(int process)
    {
        const int limitedQuestions = 0x1000;
        IntPtr handle = OpenProcess(limitedQuestions, false, process);
        if (handle == IntPtr.Zero) return null;
        var path = new StringBuilder(32768);
        int length = path.Capacity;
        bool found = QueryFullProcessImageName(handle, 0, path, ref length);
        CloseHandle(handle);
        return found ? path.ToString() : null;
    }

    /// Whether the session is locked, as a number of Windows; -1 when it doesn't tell.
    public static int SessionFlags()
    {
        const int thisSession = -1, everything = 25;
        IntPtr info;
        int size;
        if (!WTSQuerySessionInformation(IntPtr.Zero, thisSession, everything, out info, out size)) return -1;
        // The level of detail, the session's id and state, and its flags.
        int flags = size >= 20 && Marshal.ReadInt32(info) == 1 ? Marshal.ReadInt32(info, 16) : -1;
        WTSFreeMemory(info);
        return flags;
    }

    public static bool HasInputDesktop()
    {
        IntPtr desktop = OpenInputDesktop(0, false, 1);
        if (desktop == IntPtr.Zero) return false;
        CloseDesktop(desktop);
        return true;
    }

    public static long IdleMs()
    {
        var last = new LastInput();
        last.Size = Marshal.SizeOf(last);
        GetLastInputInfo(ref last);
        // Both wrap around after 49 days.
        return unchecked((uint)Environment.TickCount - last.Time);
    }

    public static bool IsCloaked(IntPtr window)
    {
        int cloaked;
        return DwmGetWindowAttribute(window, 14, out cloaked, 4) == 0 && cloaked != 0;
    }

    public static int Style(IntPtr window)
    {
        return GetWindowLong(window, -16);
    }

    public static int ExtendedStyle(IntPtr window)
    {
        return GetWindowLong(window, -20);
    }

    /// The control of a window that gets the keys.
    public static IntPtr FocusIn(IntPtr window)
    {
        int process;
        var state = new ThreadState();
        state.Size = Marshal.SizeOf(state);
        return GetGUIThreadInfo(GetWindowThreadProcessId(window, out process), ref state) ? state.Focus : IntPtr.Zero;
    }

    /// -1 when the window doesn't answer.
    public static int TextLength(IntPtr control)
    {
        const int getLength = 0x0e;
        IntPtr length;
        bool answered = SendMessageTimeout(control, getLength, IntPtr.Zero, IntPtr.Zero, SkipHung, AnswerMs, out length) != IntPtr.Zero;
        return answered ? length.ToInt32() : -1;
    }

    /// Null when the window doesn't answer.
    public static string TextOf(IntPtr control, int max)
    {
        const int getText = 0x0d;
        int length = TextLength(control);
        if (length < 0) return null;
        int room = Math.Min(length, max) + 1;
        IntPtr text = Marshal.AllocHGlobal(room * 2);
        try
        {
            IntPtr copied;
            if (SendMessageTimeout(control, getText, new IntPtr(room), text, SkipHung, AnswerMs, out copied) == IntPtr.Zero)
                return null;
            return Marshal.PtrToStringUni(text, Math.Min(copied.ToInt32(), room));
        }
        finally
        {
            Marshal.FreeHGlobal(text);
        }
    }

    /// Waits until the screen shows what was hidden or shown before.
    public static void AwaitNextPicture()
    {
        DwmFlush();
        DwmFlush();
        Thread.Sleep(30);
    }

    public delegate bool WindowCallback(IntPtr window, IntPtr data);
    public delegate bool MonitorCallback(IntPtr monitor, IntPtr device, IntPtr area, IntPtr data);
    public delegate IntPtr HookCallback(int code, IntPtr kind, IntPtr data);

    [StructLayout(LayoutKind.Sequential)]
    public struct Area { public int Left, Top, Right, Bottom; }

    [StructLayout(LayoutKind.Sequential)]
    public struct Spot { public int X, Y; }

    [StructLayout(LayoutKind.Sequential)]
    public struct MonitorInfo { public int Size; public Area Whole, Free; public int Flags; }

    [StructLayout(LayoutKind.Sequential)]
    struct LastInput { public int Size; public uint Time; }

    [StructLayout(LayoutKind.Sequential)]
    struct ThreadState { public int Size, Flags; public IntPtr Active, Focus, Capture, Menu, Moved, Caret; public Area CaretPlace; }

    [StructLayout(LayoutKind.Sequential)]
    public struct Message { public IntPtr Window; public int Kind; public IntPtr W, L; public int Time; public Spot Pointer; }

    /// A key press or release. Windows gives it the room that a mouse event needs.
    [StructLayout(LayoutKind.Explicit, Size = 40)]
    public struct Input
    {
        [FieldOffset(0)] int kind;
        [FieldOffset(8)] ushort key;
        [FieldOffset(10)] ushort scan;
        [FieldOffset(12)] uint flags;

        public static Input Of(ushort key, ushort scan, uint flags)
        {
            var input = new Input();
            input.kind = 1;
            input.key = key;
            input.scan = scan;
            input.flags = flags;
            return input;
        }
    }

    [DllImport("user32.dll")] static extern bool SetProcessDpiAwarenessContext(IntPtr context);
    [DllImport("shcore.dll")] static extern int SetProcessDpiAwareness(int awareness);
    [DllImport("shcore.dll")] static extern int GetProcessDpiAwareness(IntPtr process, out int awareness);

    [DllImport("user32.dll")] public static extern bool EnumWindows(WindowCallback each, IntPtr data);
    [DllImport("user32.dll")] public static extern bool EnumChildWindows(IntPtr parent, WindowCallback each, IntPtr data);
    [DllImport("user32.dll")] public static extern bool IsWindow(IntPtr window);
    [DllImport("user32.dll")] public static extern bool IsWindowVisible(IntPtr window);
    [DllImport("user32.dll")] public static extern bool IsWindowEnabled(IntPtr window);
    [DllImport("user32.dll")] public static extern bool IsIconic(IntPtr window);
    [DllImport("user32.dll")] public static extern IntPtr GetWindow(IntPtr window, uint which);
    [DllImport("user32.dll")] public static extern IntPtr GetAncestor(IntPtr window, uint which);
    [DllImport("user32.dll")] public static extern IntPtr GetForegroundWindow();
    [DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);
    [DllImport("user32.dll")] public static extern bool ShowWindow(IntPtr window, int how);
    [DllImport("user32.dll")] public static extern bool ShowWindowAsync(IntPtr window, int how);
    [DllImport("user32.dll")] public static extern bool GetWindowRect(IntPtr window, out Area place);
    [DllImport("user32.dll")] public static extern int GetWindowThreadProcessId(IntPtr window, out int process);
    [DllImport("user32.dll", EntryPoint = "GetWindowLongW")] static extern int GetWindowLong(IntPtr window, int index);
    [DllImport("user32.dll", EntryPoint = "GetWindowTextW", CharSet = CharSet.Unicode)]
    public static extern int GetWindowText(IntPtr window, StringBuilder text, int room);
    [DllImport("user32.dll", EntryPoint = "GetClassNameW", CharSet = CharSet.Unicode)]
    public static extern int GetClassName(IntPtr window, StringBuilder name, int room);
    [DllImport("user32.dll", EntryPoint = "GetPropW", CharSet = CharSet.Unicode)]
    public static extern IntPtr GetProp(IntPtr window, string name);
    [DllImport("user32.dll", EntryPoint = "SendMessageTimeoutW")]
    static extern IntPtr SendMessageTimeout(IntPtr window, int message, IntPtr w, IntPtr l, int flags, int timeout, out IntPtr result);
    [DllImport("user32.dll")] static extern bool GetGUIThreadInfo(int thread, ref ThreadState state);
    [DllImport("user32.dll")] public static extern bool IsHungAppWindow(IntPtr window);
    [DllImport("oleacc.dll")]
    public static extern int AccessibleObjectFromWindow(IntPtr window, int part, ref Guid kind, out IAccessible accessible);
    [DllImport("dwmapi.dll")] static extern int DwmGetWindowAttribute(IntPtr window, int attribute, out int value, int size);
    [DllImport("dwmapi.dll")] static extern int DwmFlush();

    [DllImport("user32.dll")]
    public static extern bool EnumDisplayMonitors(IntPtr device, IntPtr area, MonitorCallback each, IntPtr data);
    [DllImport("user32.dll", EntryPoint = "GetMonitorInfoW")]
    public static extern bool GetMonitorInfo(IntPtr monitor, ref MonitorInfo info);

    [DllImport("user32.dll")] public static extern int SendInput(int count, Input[] inputs, int size);
    [DllImport("user32.dll", EntryPoint = "MapVirtualKeyW")] public static extern int MapVirtualKey(int key, int kind);
    [DllImport("user32.dll")] public static extern short GetAsyncKeyState(int key);
    [DllImport("user32.dll")] public static extern bool GetCursorPos(out Spot place);
    [DllImport("user32.dll")] static extern bool GetLastInputInfo(ref LastInput last);
    [DllImport("user32.dll", EntryPoint = "SetWindowsHookExW")]
    public static extern IntPtr SetWindowsHookEx(int kind, HookCallback callback, IntPtr module, int thread);
    [DllImport("user32.dll")] public static extern bool UnhookWindowsHookEx(IntPtr hook);
    [DllImport("user32.dll")] public static extern IntPtr CallNextHookEx(IntPtr hook, int code, IntPtr kind, IntPtr data);
    [DllImport("user32.dll", EntryPoint = "GetMessageW")]
    public static extern int GetMessage(out Message message, IntPtr window, int from, int to);
    [DllImport("user32.dll", EntryPoint = "PostThreadMessageW")]
    public static extern bool PostThreadMessage(int thread, int message, IntPtr w, IntPtr l);
    [DllImport("kernel32.dll")] public static extern int GetCurrentThreadId();
    [DllImport("kernel32.dll", EntryPoint = "GetModuleHandleW", CharSet = CharSet.Unicode)]
    public static extern IntPtr GetModuleHandle(string name);

    [DllImport("user32.dll")] static extern IntPtr OpenInputDesktop(int flags, bool inherit, int access);
    [DllImport("user32.dll")] static extern bool CloseDesktop(IntPtr desktop);
    [DllImport("wtsapi32.dll", EntryPoint = "WTSQuerySessionInformationW")]
    static extern bool WTSQuerySessionInformation(IntPtr server, int session, int kind, out IntPtr info, out int size);
    [DllImport("wtsapi32.dll")] static extern void WTSFreeMemory(IntPtr memory);

    [DllImport("kernel32.dll")] static extern IntPtr OpenProcess(int access, bool inherit, int process);
    [DllImport("kernel32.dll")] static extern bool CloseHandle(IntPtr handle);
    [DllImport("kernel32.dll", EntryPoint = "QueryFullProcessImageNameW", CharSet = CharSet.Unicode)]
    static extern bool QueryFullProcessImageName(IntPtr process, int flags, StringBuilder path, ref int length);
    [DllImport("advapi32.dll")] static extern bool OpenProcessToken(IntPtr process, int access, out IntPtr token);
    [DllImport("advapi32.dll")]
    static extern bool GetTokenInformation(IntPtr token, int kind, IntPtr info, int room, out int size);
}
