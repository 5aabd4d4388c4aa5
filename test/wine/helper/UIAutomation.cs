// Stands in for the part of UI Automation that the desktop helper calls: Wine has none for programs like it. No window
// answers here, so the tests see only what the helper reads by itself.

namespace System.Windows.Automation
{
    public enum TreeScope { Subtree = 7 }

    public class AutomationIdentifier { }
    public class AutomationProperty : AutomationIdentifier { }
    public class AutomationPattern : AutomationIdentifier { }
    public abstract class Condition { }

    public class PropertyCondition : Condition
    {
        public PropertyCondition(AutomationProperty property, object value) { }
    }

    public class ControlType : AutomationIdentifier
    {
        public static readonly ControlType Document = new ControlType();
        public static readonly ControlType Edit = new ControlType();
        public static readonly ControlType TabItem = new ControlType();
    }

    public class AutomationElementCollection : Collections.ICollection
    {
        public int Count { get { return 0; } }
        public bool IsSynchronized { get { return false; } }
        public object SyncRoot { get { return this; } }
        public void CopyTo(Array array, int index) { }
        public Collections.IEnumerator GetEnumerator() { return new object[0].GetEnumerator(); }
    }

    public sealed class AutomationElement
    {
        public static readonly AutomationProperty ControlTypeProperty = new AutomationProperty();
        public struct AutomationElementInformation
        {
            public string Name { get { return ""; } }
            public bool IsPassword { get { return false; } }
        }
        public AutomationElementInformation Current { get { return new AutomationElementInformation(); } }
        public static AutomationElement FromHandle(IntPtr window) { return new AutomationElement(); }
        public AutomationElementCollection FindAll(TreeScope scope, Condition condition) { return new AutomationElementCollection(); }
        public bool TryGetCurrentPattern(AutomationPattern pattern, out object found) { found = null; return false; }
    }

    public class BasePattern { }

    public class SelectionItemPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern();
        public struct SelectionItemPatternInformation { public bool IsSelected { get { return false; } } }
        public SelectionItemPatternInformation Current { get { return new SelectionItemPatternInformation(); } }
    }

    public class ValuePattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern();
        public struct ValuePatternInformation { public string Value { get { return ""; } } }
        public ValuePatternInformation Current { get { return new ValuePatternInformation(); } }
    }

    public class TextPattern : BasePattern
    {
        public static readonly AutomationPattern Pattern = new AutomationPattern();
        public Text.TextPatternRange DocumentRange { get { return new Text.TextPatternRange(); } }
    }
}

namespace System.Windows.Automation.Text
{
    public class TextPatternRange
    {
        public string GetText(int maxLength) { return ""; }
    }
}
